import type { HeaderConfig } from '../../app/screens/header-config';
import { app } from '../../framework/app';
import { Context } from '../../framework/records/context';
import type { SavedFilter } from './saved-filter';

/** What the filter editors need to know, as the data of their screen. */
export interface FilterEditorData {
  /** A new filter has a name only. */
  filter: Partial<SavedFilter>;
  module: string;
  /** Finds a name for the filter that no other one has. */
  getDefaultFilterName: (base?: string) => { name: string };
}

/** The editors of the filters for lists, for the global search, and for the records near another one. */
export type FilterEditorName = 'filter-edit' | 'global-search-filter-edit-view' | 'maps-filter-edit-view';

/** Both screens lie over the list and are left by their header. */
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
  app.controller.loadScreen({
    ...PLACE,
    view,
    isInitialLoadEnabled: false,
    data: { ...data },
    context: context.clone(),
    headerConfig: { ...HEADER, title },
  });
}

/** Lets the user arrange the fields of a list's items. */
export async function openListSettings(module: string, listViewMetaRef?: string): Promise<void> {
  const view = await app.areas.loadViewForUser('list-settings-edit');
  if (!view) return;
  const title = app.lang.getModuleName(module, { plural: true });
  const context = new Context({ module, skipFetch: true, listViewMetaRef }).prepare();
  app.controller.loadScreen({ ...PLACE, view, context, headerConfig: { ...HEADER, title } });
}
