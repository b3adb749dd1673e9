import { compact } from 'lodash-es';
import type { QueryParams, RequestOptions, ServerPart } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import { Bean } from '../../framework/records/bean';
import type { Offset } from '../../framework/records/offsets';
import type { SyncSettings } from '../../framework/records/sync-options';
import { listIds } from '../../offline/sql/log-row';
import { NavigationInitiator } from '../navigation/navigation-initiator';

/** What the records on the device tell of a change that came from the server or was made without a connection. */
export interface OfflineChange {
  action?: string;
  /** Missing for a list of several modules. */
  module?: string;
  isCollection?: boolean;
  /** The link behind which the list is. */
  relationsData?: { module: string; id: string; link: string };
  /** The list has records of several modules. */
  mixedCollection?: boolean;
  /** What was asked for: a collection field, or the record that is gone. */
  data?: { id: string; field?: string; link?: string; relatedId?: string };
  /** The list that was read, its request, and where the server's next page starts. */
  cid?: string;
  requestParams?: QueryParams;
  serverNextOffset?: Offset;
  /** The record, when it is a single one. */
  id?: string;
  date_modified?: string;
  /** Why the record is gone: the status of the server's answer. */
  status?: number;
}

/** A read of a list, or of a part of one, goes on after the device has answered. Lists show that it does. */
export interface CollectionRead {
  status: 'start' | 'finish';
  apiOptions: RequestOptions;
  isSearchRequest?: boolean;
  /** At the end. */
  server?: ServerPart;
  /** The server had something new: who shows the list reads it again from the device. */
  isDataUpdated?: boolean;
}

declare module '../../framework/event-hub' {
  interface AppEvents {
    'offline:collection:read': [read: CollectionRead];
    'offline:data:updated': [change: OfflineChange];
  }
}

const RECENTS = 'Recents';

/** Keeps the screens current with what happens to records, wherever it happens. */
export function listenToRecords(): void {
  app.events.on('data:sync:success', (method, record, options) => {
    if (method === 'delete' && record instanceof Bean) onDelete(record, options);
    if (options.params?.viewed && app.controller.getScreenContext().root !== RECENTS) {
      invalidate([RECENTS]);
    }
  });
  app.events.on('data:sync:error', (_method, record, _options, error) => {
    const { action, modelId } = app.controller.getScreenContext();
    const isBeingEdited = action === 'edit' && record instanceof Bean && record.id === modelId;
    if (isBeingEdited && app.error.isAccessError(error)) app.navigation.manager.forbidStep({ modelId });
  });
  app.events.on('offline:data:updated', ({ action, module, isCollection }) => {
    if (action === 'delete') invalidate([module, RECENTS]);
    const root = app.controller.layoutManager.getRootLayout();
    // That list reads itself again.
    const isOnShow = root?.getDefinition().baseType === 'list' && root.module === module;
    if (isCollection && !isOnShow) invalidate([module]);
  });
  // The server counts what belongs to a record, and knows of a change only now.
  app.events.on('offline:tx:success', ({ tx }) => {
    const detail = { modelIds: listIds(tx), loadParams: { partialLoad: true } };
    app.controller.layoutManager.invalidateLayouts({ detail });
  });
}

function invalidate(modules: (string | undefined)[]): void {
  app.controller.layoutManager.invalidateLayouts({ list: { modules: compact(modules) } });
}

/** Also hears of a record that was only unlinked from another one. */
function onDelete(record: Bean, { relate, skipNavigation }: SyncSettings): void {
  const { layoutManager } = app.controller;
  const { id: modelId, module } = record;
  // A record that was only unlinked still stands in other lists.
  if (!relate) {
    app.syncableViewsManager.triggerViewSync(undefined, record.toJSON(), undefined, { method: 'delete' });
  }
  const parents = compact([record.link?.bean, layoutManager.getRootLayout()?.context.get('parentModel')]);
  layoutManager.invalidateLayouts({
    list: { modules: [RECENTS] },
    detail: parents.map((parent) => ({ module: parent.module, modelId: parent.id })),
  });
  const shown = layoutManager.getRecordLayout()?.model;
  if (shown?.id === modelId && shown?.module === module && !skipNavigation) {
    app.controller.navigate({ initiator: NavigationInitiator.DELETE, contextOptions: { modelId } });
  } else if (!relate) {
    app.navigation.manager.forbidStep({ modelId });
  }
}
