import { app } from '../../framework/app';
import { TarvoView } from '../../ui/tarvo-view';
import { EDITED_FILTER, type EditedFilter } from '../filters/filter-screens';
import { FiltersView } from '../filters/filters-view';
import type { SavedFilter } from '../filters/saved-filter';

/** Opens the editor of a filter again, with what the user had entered when the phone closed the app. */
export function continueFilter(filter: Partial<SavedFilter>): void {
  // Only the editor stores this.
  const entered = app.drafts?.take(app.user.get('id'), EDITED_FILTER)?.parts as EditedFilter | undefined;
  findFilters()?.openEditor(filter, entered);
}

/** The filters of the list that is on show. */
function findFilters(): FiltersView | undefined {
  const screens = app.controller.layoutManager.getLayouts().map((layout) => layout.getMainView());
  const views = screens.flatMap((screen) => (screen instanceof TarvoView ? screen.getAllViews() : []));
  return views.find((view) => view instanceof FiltersView);
}
