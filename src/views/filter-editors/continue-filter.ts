import { app } from '../../framework/app';
import { listShownViews } from '../../ui/shown-views';
import { forgetChoices } from '../drafts/settings-guard';
import type { EditedFilter } from '../filters/filter-screens';
import { FiltersView } from '../filters/filters-view';
import type { SavedFilter } from '../filters/saved-filter';

/** The name under which earlier versions of the app have stored what the user had entered. */
const FORMER_DRAFT = 'filter';

/** Opens the editor of a filter again, with what the user had entered when the app closed it. */
export async function continueFilter(
  module: string,
  filter: Partial<SavedFilter>,
  edited?: EditedFilter,
): Promise<void> {
  const former = app.drafts?.take(app.user.get('id'), FORMER_DRAFT)?.parts as EditedFilter | undefined;
  const bars = listShownViews().filter((view) => view instanceof FiltersView);
  const bar = bars.find((view) => view.module === module);
  if (bar) await bar.openEditor(filter, edited ?? former);
  else forgetChoices();
}
