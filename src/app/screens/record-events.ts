import { debounce } from 'lodash-es';
import type {
  QueryParams,
  RequestMethod,
  RequestOptions,
  ServerPart,
} from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import { Bean } from '../../framework/records/bean';
import type { Attributes } from '../../framework/records/model';
import type { Offset } from '../../framework/records/offsets';
import type { SyncSettings } from '../../framework/records/sync-options';
import { logError } from '../logger';
import { NavigationInitiator } from '../navigation/navigation-initiator';
import type { Change } from './judge-change';
import { reloadLayouts } from './layout-loading';
import type { ScreenLayout } from './screen-layout';
import { followSentChanges } from './sent-changes';

/** A change in the offline database. It comes from the server, or was made while offline. */
export interface OfflineChange {
  action?: string;
  /** Missing for a list of several modules. */
  module?: string;
  isCollection?: boolean;
  /** The link of a list of related records. */
  relationsData?: { module: string; id: string; link: string };
  /** The list has records of several modules. */
  mixedCollection?: boolean;
  /** What was requested: a collection field, or the record that is gone. */
  data?: { id: string; field?: string; link?: string; relatedId?: string };
  /** The list that was read, its request, and the offset of the server's next page. */
  cid?: string;
  requestParams?: QueryParams;
  serverNextOffset?: Offset;
  /** Set for a single record. */
  id?: string;
  date_modified?: string;
  /** The record as the server has it, after the user has dropped their own changes. */
  record?: Attributes;
  /** Status of the server's response, which tells why the record is gone. */
  status?: number;
}

/** The device has answered the read of a list, and the server's response is still loading. Lists show this. */
export interface CollectionRead {
  status: 'start' | 'finish';
  apiOptions: RequestOptions;
  isSearchRequest?: boolean;
  /** Only set at the end. */
  server?: ServerPart;
  /** The server had newer data. Views of the list must read it from the device again. */
  isDataUpdated?: boolean;
}

declare module '../../framework/event-hub' {
  interface AppEvents {
    'offline:collection:read': [read: CollectionRead];
    'offline:data:updated': [change: OfflineChange];
  }
}

const GONE = 404;

const noteChange = (change: Change) => app.controller.layoutManager.noteChange(change);

function nameKind(method: RequestMethod, { relate, favorite, following }: SyncSettings): Change['kind'] {
  if (favorite || following) return 'marked';
  // Lists don't have a new record yet, and an unlinked one still shows its former parent.
  return method === 'create' || (method === 'delete' && relate) ? undefined : 'edited';
}

/** Updates the screens when records change, wherever the change comes from. */
export function listenToRecords(): void {
  app.events.on('data:sync:start', (method, record, options) => {
    if (method !== 'update' || !(record instanceof Bean)) return;
    // Only now is it known to which records it has belonged. They have one related record less.
    const former = { id: record.id, attributes: record.getSynced() };
    noteChange({ module: record.module, record: former, kind: nameKind(method, options) });
  });
  app.events.on('data:sync:success', (method, record, options) => {
    if (method === 'read' || !(record instanceof Bean)) return;
    const { module } = record;
    noteChange({ module, record, kind: nameKind(method, options) });
    if (options.params?.all_recurrences) noteChange({ module });
    if (method === 'delete') onDelete(record, options);
  });
  app.events.on('data:sync:error', (method, record, _options, error) => {
    if (!(record instanceof Bean)) return;
    const { module, id } = record;
    const { isGone, isRefusal, isConflict } = error;
    // The server may have carried it out, or somebody else has changed or deleted the record.
    const isChanged = isGone || isConflict || !isRefusal;
    if (method !== 'read' && isChanged) noteChange({ module, record, kind: isGone ? 'edited' : undefined });
    const { action, modelId, parentModelId, link } = app.controller.getScreenContext();
    // Back would only lead to the message that the record is gone.
    const isLost = isGone || (action === 'edit' && app.error.isAccessError(error));
    if (id === modelId && isLost) app.navigation.manager.forbidStep({ modelId, parentModelId, link });
  });
  app.events.on('offline:data:updated', ({ action, module = '', isCollection, record, id, status, data }) => {
    // The device has shown a record that the server no longer has.
    if (status === GONE) {
      app.navigation.manager.forbidStep({ modelId: id, parentModelId: data?.id, link: data?.link });
    }
    if (record) app.syncableViewsManager.triggerViewSync(undefined, record);
    if (record || action === 'delete') noteChange({ module, record: { id, attributes: record } });
    const { layoutManager } = app.controller;
    const root = layoutManager.getRootLayout();
    // The visible list reloads by itself.
    const isOnShow = root?.getDefinition().baseType === 'list' && root.module === module;
    if (isCollection && !isOnShow) layoutManager.invalidateLayouts({ list: { modules: [module] } });
  });
  app.events.on('offline:tx:rollback', ({ tx: { _tx_bean_module: module, _tx_bean_id: id } }) =>
    noteChange({ module, record: { id } }),
  );
  app.events.on('offline:tx:success', followSentChanges());
}

/**
 * Makes Back and Up skip the other events of a series, which the server has deleted. Finds those whose screens the app still has.
 */
export function forbidOtherEvents(event: Bean): void {
  const findFirst = (one: Bean) => one.get('repeat_parent_id') || one.id;
  for (const [, { model }] of app.controller.layoutManager.layoutCache.entries()) {
    const isOther = model && model.id !== event.id && findFirst(model) === findFirst(event);
    if (isOther) app.navigation.manager.forbidStep({ modelId: model.id });
  }
}

/** Also called when a record was only unlinked from another one. */
function onDelete(record: Bean, { relate, skipNavigation, params }: SyncSettings): void {
  const { id: modelId, module } = record;
  // An unlinked record still exists and stays in other lists.
  if (!relate) {
    app.syncableViewsManager.triggerViewSync(undefined, record.toJSON(), undefined, { method: 'delete' });
  }
  // The other events of the series are gone, too.
  if (params?.all_recurrences) forbidOtherEvents(record);
  const shown = app.controller.layoutManager.getRecordLayout()?.model;
  if (shown?.id === modelId && shown?.module === module && !skipNavigation) {
    const place = relate ? { parentModelId: record.link?.bean.id, link: record.link?.name } : {};
    const contextOptions = { modelId, ...place };
    app.controller.navigate({ initiator: NavigationInitiator.DELETE, contextOptions });
    return;
  }
  if (!relate) app.navigation.manager.forbidStep({ modelId });
  loadOutdatedRecords();
}

/**
 * The user can have gone back to a record before the server's answer, or have deleted many records beside one that refers to
 * them.
 */
const loadOutdatedRecords = debounce(() => {
  const layouts = app.controller.layoutManager.getLayouts();
  reloadLayouts(layouts.filter(isOutdatedRecord)).catch(logError);
}, 100);

function isOutdatedRecord({ needLoadParams, options }: ScreenLayout): boolean {
  return Boolean(needLoadParams) && options.baseType === 'detail';
}
