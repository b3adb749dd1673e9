import type { HeaderConfig } from '../../app/screens/header-config';
import { app } from '../../framework/app';
import { Context } from '../../framework/records/context';
import type { Attributes } from '../../framework/records/model';
import { openOnTop } from '../drafts/draft-place';
import type { ListLayout } from '../list/list-layout';
import type { SavedFilter } from './saved-filter';

/** What the user has entered in an editor, as plain data. */
export type EditedFilter = Pick<FilterEditorData, 'entered' | 'newId'>;

/** The screen data that the filter editors need. */
export interface FilterEditorData {
  /** A new filter only has a name. */
  filter: Partial<SavedFilter>;
  module: string;
  /** The `listName` of the bar that has opened the editor. */
  listName?: string;
  /** Creates a name that no other filter has. */
  getDefaultFilterName: (base?: string) => { name: string };
  /** What the user had entered when the app closed the editor. */
  entered?: Attributes;
  /** The id for a new filter. The server may already have it when the editor returns. */
  newId?: string;
}

/** The editors for filters of lists, of the global search, and of the records nearby. */
export type FilterEditorName = 'filter-edit' | 'global-search-filter-edit-view' | 'maps-filter-edit-view';

/** Both screens open on top of the list and are closed from their header. */
const PLACE = { fullScreen: false, applyMaskToList: true };
const HEADER: HeaderConfig = { save: true, cancel: true, mainMenu: false };

export async function openFilterEditor(
  name: FilterEditorName,
  data: FilterEditorData,
  context: Context,
): Promise<void> {
  const view = await app.areas.loadViewForUser(name);
  if (!view) return;
  const title = app.lang.get(data.filter.id ? 'LBL_FILTER_EDIT' : 'LBL_FILTER_CREATE_NEW');
  const { filter, module, listName, entered, newId } = data;
  openOnTop(
    { module, filter, listName, edited: { entered, newId } },
    {
      ...PLACE,
      view,
      isInitialLoadEnabled: false,
      data: { ...data },
      context: context.clone(),
      headerConfig: { ...HEADER, title },
    },
  );
}

/** The screen data that the list settings need. */
export interface ListSettingsData {
  /** How the user had arranged the fields when the app closed the screen. */
  arranged?: ListLayout;
}

/** Lets the user arrange the fields of the list items. */
export async function openListSettings(
  module: string,
  listViewMetaRef?: string,
  arranged?: ListLayout,
): Promise<void> {
  const view = await app.areas.loadViewForUser('list-settings-edit');
  if (!view) return;
  const title = app.lang.getModuleName(module, { plural: true });
  const context = new Context({ module, skipFetch: true, listViewMetaRef }).prepare();
  openOnTop(
    { module, listSettings: { view: listViewMetaRef, arranged } },
    { ...PLACE, view, context, data: { arranged }, headerConfig: { ...HEADER, title } },
  );
}
