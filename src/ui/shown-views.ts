import { app } from '../framework/app';
import { TarvoView } from './tarvo-view';

/**
 * The views on show, with those within others. After a sync or a new sign-in, they are new ones. `withCovered` adds those below
 * screens on top.
 */
export function listShownViews(options?: { withCovered?: boolean }): TarvoView[] {
  const screens = app.controller.layoutManager.getLayouts(options).flatMap(({ _components }) => _components);
  return screens.flatMap((screen) => (screen instanceof TarvoView ? screen.getAllViews() : []));
}
