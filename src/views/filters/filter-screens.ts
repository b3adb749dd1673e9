import type { HeaderConfig } from '../../app/screens/header-config';
import { app } from '../../framework/app';
import { Context } from '../../framework/records/context';
import type { SavedFilter } from './saved-filter';

/** The screen data that the filter editors need. */
export interface FilterEditorData {
  /** A new filter only has a name. */
  filter: Partial<SavedFilter>;
  module: string;
  /** Creates a name that no other filter has. */
  getDefaultFilterName: (base?: string) => { name: string };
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
  app.controller.loadScreen({
    ...PLACE,
    view,
    isInitialLoadEnabled: false,
    data: { ...data },
    context: context.clone(),
    headerConfig: { ...HEADER, title },
  });
}

/** Lets the user arrange the fields of the list items. */
export async function openListSettings(module: string, listViewMetaRef?: string): Promise<void> {
  const view = await app.areas.loadViewForUser('list-settings-edit');
  if (!view) return;
  const title = app.lang.getModuleName(module, { plural: true });
  const context = new Context({ module, skipFetch: true, listViewMetaRef }).prepare();
  app.controller.loadScreen({ ...PLACE, view, context, headerConfig: { ...HEADER, title } });
}
