import { app } from '../framework/app';
import { TarvoView } from './tarvo-view';

/** The views on show, with those within others. After a sync or a new sign-in, they are new ones. */
export function listShownViews(): TarvoView[] {
  const screens = app.controller.layoutManager.getLayouts().flatMap(({ _components }) => _components);
  return screens.flatMap((screen) => (screen instanceof TarvoView ? screen.getAllViews() : []));
}
