import { uniq } from 'lodash-es';
import { app } from '../../framework/app';
import type { BeanCollection } from '../../framework/records/bean-collection';
import type { InnerListView } from '../list/inner-list-view';
import { coverSelection, fetchFromServer } from './read-records';

/** Asks the user whether to select the loaded records, or all records that match the list. */
export async function selectAll(
  list: InnerListView,
  selected: BeanCollection,
  fields: string[],
): Promise<void> {
  const getLabel = (label: string, count?: number) => app.lang.get(label, undefined, { count });
  const choices = [
    {
      label: getLabel('LBL_ACTIONS_SELECT_ALL_VISIBLE', list.collection.length),
      run: () => {
        selected.reset();
        list.selectAllVisible();
      },
    },
    {
      label: getLabel('LBL_ACTIONS_SELECT_ALL_TITLE'),
      // The error service reports a failed request to the user.
      run: () => coverSelection(() => selectEverywhere(list, selected, fields)).catch(() => {}),
    },
  ];
  // Nearby records are selected for a map, which only has room for a few.
  if (list.isMapsList) choices.pop();
  await app.dialogs.showActionSheet(
    choices.map(({ label }) => label),
    {
      title: getLabel('LBL_ACTIONS_SELECT_ALL_HEADER', selected.length),
      onSelectCb: (index) => choices[index]?.run(),
    },
  );
}

/** Loads all records of a list. */
async function readList(list: InnerListView, fields: string[]): Promise<BeanCollection> {
  const found = list.collection.clone();
  const options = await list.applyLoadOptions({});
  await fetchFromServer(found, { ...options, fields, limit: app.config.massUpdate.fetchAllLimit });
  return found;
}

/**
 * Deselects records that have left the list since it has unloaded them, because it got long. Returns false if the server
 * couldn't tell.
 */
export async function dropOutdated(list: InnerListView): Promise<boolean> {
  try {
    await coverSelection(async () => {
      const found = await readList(list, ['id']);
      const outdated = list.getUnloadedSelection().filter((id) => !found.get(id));
      for (const id of outdated) list.trigger('multiselect:remove', id);
    });
    return true;
  } catch {
    // The error service reports the failed request to the user.
    return false;
  }
}

/** Loads the records from the same source as the list. If that fails, the selection stays unchanged. */
async function selectEverywhere(
  list: InnerListView,
  selected: BeanCollection,
  fields: string[],
): Promise<void> {
  const names = uniq(['id', ...fields]);
  const found = await readList(list, names);
  selected.fields = names;
  selected.reset(found.toJSON());
  list.markMultiSelectedItems();
  if (!found.hasMoreRecords()) return;
  const messages = app.lang.get('LBL_MOBILE_SELECTION_PARTIAL', undefined, { count: selected.length });
  app.alert.show('selection_partial', { level: 'warning', messages, autoClose: true });
}
