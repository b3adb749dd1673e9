import { sortBy } from 'lodash-es';
import { canModuleBeGeocoded } from '../../app/utils/maps';
import { isStandardModule } from '../../app/utils/modules';
import { askAboutUnseenRecords } from '../../app/utils/unseen-selection';
import { app } from '../../framework/app';
import type { BeanCollection } from '../../framework/records/bean-collection';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { AreaModule } from '../../ui/areas/area';
import type { ActionView, RecordAction } from '../../ui/record-actions/record-action';
import type { InnerListView } from '../list/inner-list-view';
import type { MultiSelectActions } from '../list/multi-selection';
import { showWayToRecord } from './map-actions';
import { MergeAction } from './merge-action';

/** An action for all selected records. */
interface MultiSelectRow extends RecordAction {
  isOffered(selected: BeanCollection, list: InnerListView): boolean;
  /** The fields that the action needs. When the user selects all records of a list, only these fields are loaded. */
  getFields?(module: string): string[];
}

type Handler = (list: InnerListView, selected: BeanCollection, fields: string[]) => Promise<void>;
type ManyRecords = AreaModule<'manyRecords'>;
type HandlerName = {
  [Name in keyof ManyRecords]: ManyRecords[Name] extends Handler ? Name : never;
}[keyof ManyRecords];

/** These actions are rarely used, so their code is loaded on first use. */
const run = (name: HandlerName) => async (list: InnerListView, selected: BeanCollection) => {
  const area = await app.areas.loadForUser('manyRecords');
  await area?.[name](list, selected, getNeededFields(selected.module));
};

/** The letters don't show whom they are for until they are printed. */
async function mergeSelected(list: InnerListView, selected: BeanCollection): Promise<void> {
  const unseen = list.getUnloadedSelection().flatMap((id) => selected.get(id) ?? []);
  const leaveOut = (records: TarvoBean[]) => {
    for (const record of records) list.trigger('multiselect:remove', record);
  };
  if ((await askAboutUnseenRecords(unseen, leaveOut)) && selected.length)
    await MergeAction.defaultAction.handler?.(list, selected);
}

const rows: MultiSelectRow[] = [
  {
    name: 'selectAll',
    rank: 0,
    label: 'LBL_ACTIONS_SELECT_ALL_TITLE',
    isOffered: ({ module }) => isStandardModule(module),
    handler: run('selectAll'),
  },
  {
    name: 'show-on-map',
    rank: 2,
    label: 'LBL_MAP_BUTTON',
    isOffered: ({ module }) => canModuleBeGeocoded(module),
    handler: run('showOnMap'),
  },
  {
    name: 'route-to',
    rank: 3,
    label: 'LBL_MAP_ROUTE_FROM_A_CURRENT_RECORD',
    // The app's own map offers this as an action for single records.
    isOffered: (selected, list) =>
      selected.length === 1 &&
      list.isMapsList &&
      canModuleBeGeocoded(selected.module) &&
      !app.mapsApps.isOwnMapChosen,
    handler: async (list: ActionView, selected: BeanCollection) => {
      const [model] = selected.models;
      if (model) showWayToRecord(list, model);
    },
  },
  {
    name: 'delete',
    rank: 10,
    label: 'LBL_DELETE',
    isOnlineOnly: true,
    isOffered: (selected, list) =>
      isStandardModule(selected.module) &&
      selected.some((record) => record.hasDeleteAccess()) &&
      !list.isMapsList,
    // Closed deals and their line items can't be deleted. The question names the records.
    getFields: (module) => [
      ...['sales_status', 'sales_stage', 'closed_revenue_line_items'],
      ...getNameFields(module),
    ],
    handler: run('deleteSelected'),
  },
  {
    ...MergeAction.getAction({ rank: 12, handler: mergeSelected }),
    isOffered: (selected, list) => MergeAction.isOffered(list, selected.at(0)),
    getFields: getNameFields,
  },
  {
    name: 'email',
    rank: 15,
    label: 'LBL_EMAIL_BUTTON',
    isOffered: (selected, list) =>
      Boolean(app.metadata.getField({ module: selected.module, name: 'email' })) && !list.isMapsList,
    getFields: (module) => ['email', ...getNameFields(module)],
    handler: run('mailSelected'),
  },
  {
    name: 'export-action',
    rank: 21,
    label: 'LBL_EXPORT_CSV',
    isOffered: (selected, list) =>
      selected.every((record) => app.acl.hasAccessToModel('export', record)) && !list.isMapsList,
    handler: run('exportSelected'),
  },
];

function getNameFields(module: string): string[] {
  const { headerField } = app.contextMetaManager.getContextMeta('detail', module) ?? {};
  return [headerField?.name ?? 'name'];
}

function getNeededFields(module: string): string[] {
  const fields = app.metadata.getField({ module });
  return rows.flatMap(({ getFields }) => getFields?.(module) ?? []).filter((name) => name in fields);
}

/** The actions for the records that are selected in a list. */
export const multiSelectActions: MultiSelectActions = {
  getMultiSelectActions(list, selected) {
    return sortBy(
      rows.filter(({ isOffered }) => isOffered(selected, list)),
      'rank',
    );
  },
};
