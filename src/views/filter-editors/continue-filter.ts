import { app } from '../../framework/app';
import { listShownViews } from '../../ui/shown-views';
import type { Opening } from '../drafts/drafts';
import { forgetChoices } from '../drafts/settings-guard';
import type { EditedFilter } from '../filters/filter-screens';
import { FiltersView } from '../filters/filters-view';

/** The name under which earlier versions of the app have stored what the user had entered. */
const FORMER_DRAFT = 'filter';

/**
 * Opens the editor of a filter again, with what the user had entered when the app closed it. A picker doesn't return, and its
 * filter isn't for the list below. Earlier versions of the app have only stored the module.
 */
export async function continueFilter({ module, listName, filter, edited }: Opening): Promise<void> {
  const former = app.drafts?.take(app.user.get('id'), FORMER_DRAFT)?.parts as EditedFilter | undefined;
  const bars = listShownViews().filter((view) => view instanceof FiltersView);
  const bar = bars.find((view) => view.module === module && view.listName === (listName ?? view.listName));
  if (bar) await bar.openEditor(filter, edited ?? former);
  else forgetChoices();
}
