import { compact, debounce } from 'lodash-es';
import type { QueryParams, RequestOptions, ServerPart } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import { Bean } from '../../framework/records/bean';
import type { Attributes } from '../../framework/records/model';
import type { Offset } from '../../framework/records/offsets';
import type { SyncSettings } from '../../framework/records/sync-options';
import { logError } from '../logger';
import { NavigationInitiator } from '../navigation/navigation-initiator';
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

const RECENTS = 'Recents';

/**
 * Modules whose records also change with a record: the server adds up line items, and copies a deal's new stage or date
 * to them.
 */
const CHANGED_ALONG: Record<string, string> = {
  Opportunities: 'RevenueLineItems',
  RevenueLineItems: 'Opportunities',
  Products: 'Quotes',
  ProductBundles: 'Quotes',
  PurchasedLineItems: 'Purchases',
};

const GONE = 404;

/** Updates the screens when records change, wherever the change comes from. */
export function listenToRecords(): void {
  app.events.on('data:sync:start', (method, record) => {
    if (method !== 'update' || !(record instanceof Bean)) return;
    // A former parent has one related record less. Its id is one of the former values.
    const modelIds = Object.values(record.changedAttributes(record.getSynced()) || {});
    app.controller.layoutManager.invalidateLayouts({ detail: { modelIds } });
  });
  app.events.on('data:sync:success', (method, record, options) => {
    if (method === 'delete' && record instanceof Bean) onDelete(record, options);
    if (method !== 'read' && record instanceof Bean) invalidateDependents(record.module);
    // It comes to the list of favorites, or leaves it.
    if (options.favorite && record instanceof Bean) readAgain([record.module, 'Search']);
    if (options.params?.viewed && app.controller.getScreenContext().root !== RECENTS) {
      invalidate([RECENTS]);
    }
  });
  app.events.on('data:sync:error', (method, record, _options, error) => {
    // The user has deleted it and the answer was lost, or somebody else has.
    if (method !== 'read' && record instanceof Bean && error.isGone) {
      app.controller.layoutManager.invalidateLayouts({ detail: { relatedTo: record } });
      invalidateDependents(record.module);
    }
    const { action, modelId, parentModelId, link } = app.controller.getScreenContext();
    const isOnShow = record instanceof Bean && record.id === modelId;
    // Back would only lead to the message that the record is gone.
    const isLost = error.isGone || (action === 'edit' && app.error.isAccessError(error));
    if (isOnShow && isLost) app.navigation.manager.forbidStep({ modelId, parentModelId, link });
  });
  app.events.on('offline:data:updated', ({ action, module, isCollection, record, id, status, data }) => {
    if (action === 'delete') invalidate([module, RECENTS]);
    // The device has shown a record that the server no longer has.
    if (status === GONE) {
      app.navigation.manager.forbidStep({ modelId: id, parentModelId: data?.id, link: data?.link });
    }
    if (record) {
      app.syncableViewsManager.triggerViewSync(undefined, record);
      invalidate([module, RECENTS]);
    }
    const root = app.controller.layoutManager.getRootLayout();
    // The visible list reloads by itself.
    const isOnShow = root?.getDefinition().baseType === 'list' && root.module === module;
    if (isCollection && !isOnShow) invalidate([module]);
  });
  app.events.on('offline:tx:rollback', ({ tx }) => invalidateDependents(tx._tx_bean_module));
  const loadResults = followSentChanges();
  app.events.on('offline:tx:success', ({ tx }) => {
    invalidateDependents(tx._tx_bean_module);
    loadResults(tx, listDependents(tx._tx_bean_module));
  });
}

/** Dashboards show the record itself, or add up records like it. The list that it is in updates by itself. */
export function invalidateDependents(module: string): void {
  const modules = listDependents(module);
  const dashboard = { loadParams: { partialLoad: true, modules: [module, ...modules] } };
  app.controller.layoutManager.invalidateLayouts({ list: { modules }, dashboard });
}

/**
 * Called when the server has created records of a module by itself, for example from a lead. Any other record may have got
 * one more related record.
 */
export function showCreated(module: string): void {
  invalidate([module, RECENTS, 'Search']);
  invalidateDependents(module);
  app.controller.layoutManager.invalidateLayouts({ detail: { loadParams: { partialLoad: true } } });
}

/** The modules whose records change along with a record of this one. */
export function listDependents(module: string): string[] {
  return compact([CHANGED_ALONG[module]]);
}

function readAgain(modules: string[]): void {
  const list = { modules, loadParams: { isReadAgain: true } };
  app.controller.layoutManager.invalidateLayouts({ list });
}

function invalidate(modules: (string | undefined)[]): void {
  app.controller.layoutManager.invalidateLayouts({ list: { modules: compact(modules) } });
}

/**
 * Makes Back and Up skip the other events of a series, which the server has deleted. `firstIds` are those that they may name as
 * its first event. Finds the events whose screens the app still has.
 */
export function forbidOtherEvents(id: string | undefined, firstIds: unknown[]): void {
  for (const [, { model }] of app.controller.layoutManager.layoutCache.entries()) {
    const isOther = model?.id !== id && firstIds.includes(model?.get('repeat_parent_id') || model?.id);
    if (isOther) app.navigation.manager.forbidStep({ modelId: model?.id });
  }
}

/** Also called when a record was only unlinked from another one. */
function onDelete(record: Bean, { relate, skipNavigation, params }: SyncSettings): void {
  const { layoutManager } = app.controller;
  const { id: modelId, module } = record;
  // An unlinked record still exists and stays in other lists.
  if (!relate) {
    app.syncableViewsManager.triggerViewSync(undefined, record.toJSON(), undefined, { method: 'delete' });
  }
  const parents = compact([record.link?.bean, layoutManager.getRootLayout()?.context.get('parentModel')]);
  // An unlinked record may show its former parent.
  const changed = relate ? [...parents, record] : parents;
  layoutManager.invalidateLayouts({
    list: { modules: [RECENTS] },
    detail: { items: changed.map(({ module, id }) => ({ module, modelId: id })), relatedTo: record },
  });
  // The other events of the series are gone, too.
  if (params?.all_recurrences) {
    forbidOtherEvents(modelId, [record.get('repeat_parent_id') || modelId]);
    layoutManager.invalidateLayouts({ detail: { modules: [module] } });
  }
  const shown = layoutManager.getRecordLayout()?.model;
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
