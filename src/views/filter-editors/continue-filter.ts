import { app } from '../../framework/app';
import { listShownViews } from '../../ui/shown-views';
import { EDITED_FILTER, type EditedFilter } from '../filters/filter-screens';
import { FiltersView } from '../filters/filters-view';
import type { SavedFilter } from '../filters/saved-filter';

/** Opens the editor of a filter again, with what the user had entered when the phone closed the app. */
export function continueFilter(filter: Partial<SavedFilter>): void {
  // Only the editor stores this.
  const entered = app.drafts?.take(app.user.get('id'), EDITED_FILTER)?.parts as EditedFilter | undefined;
  const filters = listShownViews().find((view) => view instanceof FiltersView);
  filters?.openEditor(filter, entered);
}
