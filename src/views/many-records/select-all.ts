import { app } from '../../framework/app';
import type { BeanCollection } from '../../framework/records/bean-collection';
import type { InnerListView } from '../list/inner-list-view';
import { coverSelection, fetchFromServer } from './read-records';

/** Asks whether the loaded records are meant, or all that the list would show. */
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
      // The user hears of a failed request from the error service.
      run: () => coverSelection(() => selectEverywhere(list, selected, fields)).catch(() => {}),
    },
  ];
  // Records around another one are selected for a map, which takes few of them.
  if (selected.at(0)?.has('maps_distance')) choices.pop();
  await app.dialogs.showActionSheet(
    choices.map(({ label }) => label),
    {
      title: getLabel('LBL_ACTIONS_SELECT_ALL_HEADER', selected.length),
      onSelectCb: (index) => choices[index]?.run(),
    },
  );
}

/** Reads what the list itself would read, wherever its records come from. A failure leaves the selection as it was. */
async function selectEverywhere(
  list: InnerListView,
  selected: BeanCollection,
  fields: string[],
): Promise<void> {
  const found = list.collection.clone();
  const options = await list.applyLoadOptions({});
  const names = ['id', ...fields];
  await fetchFromServer(found, { ...options, fields: names, limit: app.config.massUpdate.fetchAllLimit });
  selected.fields = names;
  selected.reset(found.toJSON());
  list.markMultiSelectedItems();
  if (!found.hasMoreRecords()) return;
  const messages = app.lang.get('LBL_MOBILE_SELECTION_PARTIAL', undefined, { count: selected.length });
  app.alert.show('selection_partial', { level: 'warning', messages, autoClose: true });
}
