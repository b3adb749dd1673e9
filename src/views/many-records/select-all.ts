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
  if (selected.at(0)?.has('maps_distance')) choices.pop();
  await app.dialogs.showActionSheet(
    choices.map(({ label }) => label),
    {
      title: getLabel('LBL_ACTIONS_SELECT_ALL_HEADER', selected.length),
      onSelectCb: (index) => choices[index]?.run(),
    },
  );
}

/** Loads the records from the same source as the list. If that fails, the selection stays unchanged. */
async function selectEverywhere(
  list: InnerListView,
  selected: BeanCollection,
  fields: string[],
): Promise<void> {
  const found = list.collection.clone();
  const options = await list.applyLoadOptions({});
  const names = uniq(['id', ...fields]);
  await fetchFromServer(found, { ...options, fields: names, limit: app.config.massUpdate.fetchAllLimit });
  selected.fields = names;
  selected.reset(found.toJSON());
  list.markMultiSelectedItems();
  if (!found.hasMoreRecords()) return;
  const messages = app.lang.get('LBL_MOBILE_SELECTION_PARTIAL', undefined, { count: selected.length });
  app.alert.show('selection_partial', { level: 'warning', messages, autoClose: true });
}
