import type { HeaderConfig } from '../../app/screens/header-config';
import { app } from '../../framework/app';
import { Context } from '../../framework/records/context';
import type { Attributes } from '../../framework/records/model';
import type { ListLayout } from '../list/list-layout';
import type { SavedFilter } from './saved-filter';

/** The name of the draft of an editor. Only one can be open. */
export const EDITED_FILTER = 'filter';

/** What the user has entered in an editor, as plain data. */
export type EditedFilter = Pick<FilterEditorData, 'entered' | 'newId'>;

/** The screen data that the filter editors need. */
export interface FilterEditorData {
  /** A new filter only has a name. */
  filter: Partial<SavedFilter>;
  module: string;
  /** Creates a name that no other filter has. */
  getDefaultFilterName: (base?: string) => { name: string };
  /** What the user had entered when the editor was closed. It returns with this after a sync or a new sign-in. */
  entered?: Attributes;
  /** The id for a new filter. The server may already have it when the editor returns. */
  newId?: string;
}

/** The editors for filters of lists, of the global search, and of the records nearby. */
export type FilterEditorName = 'filter-edit' | 'global-search-filter-edit-view' | 'maps-filter-edit-view';

/** Both screens open on top of the list and are closed from their header. */
const PLACE = { isDynamic: true, fullScreen: false, applyMaskToList: true };
const HEADER: HeaderConfig = { save: true, cancel: true, mainMenu: false };

export async function openFilterEditor(
  name: FilterEditorName,
  data: FilterEditorData,
  context: Context,
): Promise<void> {
  const view = await app.areas.loadViewForUser(name);
  if (!view) return;
  const title = app.lang.get(data.filter.id ? 'LBL_FILTER_EDIT' : 'LBL_FILTER_CREATE_NEW');
  const module = context.get('module');
  const ownData = { ...data };
  app.controller.loadScreen({
    ...PLACE,
    view,
    isInitialLoadEnabled: false,
    data: ownData,
    context: context.clone(),
    headerConfig: { ...HEADER, title },
    openAgain: () => openFilterEditor(name, ownData, new Context({ module }).prepare()),
  });
}

/** The screen data that the list settings need. */
export interface ListSettingsData {
  /** How the user has arranged the fields, for when the screen returns after a sync or a new sign-in. */
  arranged?: ListLayout;
}

/** Lets the user arrange the fields of the list items. */
export async function openListSettings(
  module: string,
  listViewMetaRef?: string,
  data: ListSettingsData = {},
): Promise<void> {
  const view = await app.areas.loadViewForUser('list-settings-edit');
  if (!view) return;
  const title = app.lang.getModuleName(module, { plural: true });
  const context = new Context({ module, skipFetch: true, listViewMetaRef }).prepare();
  const ownData = { ...data };
  app.controller.loadScreen({
    ...PLACE,
    view,
    context,
    data: ownData,
    headerConfig: { ...HEADER, title },
    openAgain: () => openListSettings(module, listViewMetaRef, ownData),
  });
}
