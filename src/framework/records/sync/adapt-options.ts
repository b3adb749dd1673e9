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

/** Modules whose requests differ from what their caller asked for. */
const MODULE_ADAPTATIONS: Record<string, Adaptation> = {
  Calls: withRecurrence,
  Meetings: withRecurrence,

  Emails: (method, target, options) => (method === 'read' ? readEmails(target) : writeEmail(target, options)),

  /** Not a module of the server: the records that the user has seen last. */
  Recents: () => ({
    module_list: difference(
      app.metadata.getModuleNames({ filter: 'visible', access: 'list' }),
      app.config.modules.nonRecentsModules,
    ),
    limit: app.config.fetchLimit.recents,
  }),
};

/** Changes the options to what the module, the device and the error handling need in the request. */
export function adaptOptions(method: RequestMethod, target: SyncTarget, options: SyncOptions): void {
  options.method = method;
  if (isString(options.params?.q)) options.query ??= options.params.q;
  if (target instanceof BeanCollection) options.filterDef = options.filter ?? target.filterDef;
  // Errors and progress are shown on the screen, and in the list, that asked.
  options.apiOptions = {
    ...options.apiOptions,
    cid: target.cid,
    pageHash: app.navigation.history.getCurrentUrl(),
  };
  if (method === 'update' && options.lastModified) {
    // The server refuses to overwrite what somebody else has changed since.
    options.apiOptions.headers = { ...options.apiOptions.headers, 'X-TIMESTAMP': options.lastModified };
  }
  if (method === 'read' && app.offlineEnabled) {
    options.params = { skipOfflineRead: target.offlineReadDisabled, ...options.params };
  }
  // Searched modules don't share their fields.
  if (target instanceof MixedBeanCollection && !target._parentBean && options.module_list?.length) {
    options.fields = undefined;
  }
  Object.assign(options, lookUp(MODULE_ADAPTATIONS, target.module)?.(method, target, options));
}

function withRecurrence(method: RequestMethod, _target: SyncTarget, options: SyncOptions): SyncSettings {
  return method === 'read' ? { fields: union(options.fields, RECURRENCE_FIELDS) } : {};
}

/** The device has its own answer to what an e-mail looks like. */
function readEmails(target: SyncTarget): SyncSettings {
  return target.offlineReadDisabled ? {} : { view: 'list', fields: undefined };
}

/** The server sends what is composed, and only files what is archived. */
function writeEmail(target: SyncTarget, options: SyncOptions): SyncSettings {
  const isArchived = target instanceof Bean && (target.isArchiveCreate || target.get('state') === 'Archived');
  return { params: { ...options.params, view: isArchived ? 'create' : 'compose-email' } };
}
