import { difference, isString, union } from 'lodash-es';
import type { RequestMethod } from '../../api/record-requests';
import { app } from '../../app';
import { lookUp } from '../../metadata/look-up';
import { Bean } from '../bean';
import { BeanCollection } from '../bean-collection';
import { MixedBeanCollection } from '../mixed-bean-collection';
import type { SyncOptions, SyncSettings } from '../sync-options';
import type { SyncTarget } from './query-parameters';

type Adaptation = (method: RequestMethod, target: SyncTarget, options: SyncOptions) => SyncSettings;

const RECURRENCE_FIELDS = [
  'repeat_type',
  'repeat_interval',
  'repeat_selector',
  'repeat_days',
  'repeat_ordinal',
  'repeat_unit',
  'repeat_dow',
  'repeat_end_type',
  'repeat_parent_id',
  'repeat_count',
  'repeat_until',
];

/** Modules whose requests need other options than the caller's. */
const MODULE_ADAPTATIONS: Record<string, Adaptation> = {
  Calls: withRecurrence,
  Meetings: withRecurrence,

  Emails: (method, target, options) => (method === 'read' ? readEmails(target) : writeEmail(target, options)),

  /** The recently viewed records. This isn't a module of the server. */
  Recents: () => ({
    module_list: difference(
      app.metadata.getModuleNames({ filter: 'visible', access: 'list' }),
      app.config.modules.nonRecentsModules,
    ),
    limit: app.config.fetchLimit.recents,
  }),
};

/** Adapts the options of a request to the module, the device and the error handling. */
export function adaptOptions(method: RequestMethod, target: SyncTarget, options: SyncOptions): void {
  options.method = method;
  // The list may still have the query of its last load.
  if (isString(options.params?.q)) options.query = options.params.q;
  if (target instanceof BeanCollection) options.filterDef = options.filter ?? target.filterDef;
  // Progress is shown in the list that sent the request. A failed load only matters on its own screen, but if a change
  // fails, the user must know it on any screen.
  const pageHash = method === 'read' ? app.navigation.history.getCurrentUrl() : undefined;
  const seen = options.modelBackup ?? undefined;
  options.apiOptions = { ...options.apiOptions, cid: target.cid, pageHash, seen };
  if (method === 'update' && options.lastModified) {
    // With this header, the server refuses to overwrite later changes of other users.
    options.apiOptions.headers = { ...options.apiOptions.headers, 'X-TIMESTAMP': options.lastModified };
  }
  if (method === 'read' && app.offlineEnabled) {
    const { isServerFirst } = options;
    options.params = { skipOfflineRead: target.offlineReadDisabled, isServerFirst, ...options.params };
  }
  // The searched modules have different fields.
  if (target instanceof MixedBeanCollection && !target._parentBean && options.module_list?.length) {
    options.fields = undefined;
  }
  Object.assign(options, lookUp(MODULE_ADAPTATIONS, target.module)?.(method, target, options));
}

function withRecurrence(method: RequestMethod, _target: SyncTarget, options: SyncOptions): SyncSettings {
  return method === 'read' ? { fields: union(options.fields, RECURRENCE_FIELDS) } : {};
}

/** If the device may answer the request, ask for the list view instead of single fields. */
function readEmails(target: SyncTarget): SyncSettings {
  return target.offlineReadDisabled ? {} : { view: 'list', fields: undefined };
}

/** The view tells the server whether to send the e-mail or only to archive it. */
function writeEmail(target: SyncTarget, options: SyncOptions): SyncSettings {
  const isArchived = target instanceof Bean && (target.isArchiveCreate || target.get('state') === 'Archived');
  return { params: { ...options.params, view: isArchived ? 'create' : 'compose-email' } };
}
