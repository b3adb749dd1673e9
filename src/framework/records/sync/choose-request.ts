/*
 * Selects the API call for a load or save by the first condition that matches, and returns a
 * function that sends it once it gets the callbacks. The order of the checks matters, since one
 * target can meet several: a linked record also has a module, but its request has to go through
 * the owner of the link. Links and marks have their own helpers, and links share the way of
 * collecting values with plain records.
 */
import type { RequestHandle, RequestMethod } from '../../api/record-requests';
import { app } from '../../app';
import { Bean, type BeanLink } from '../bean';
import { MixedBeanCollection } from '../mixed-bean-collection';
import type { SyncCallbacks, SyncOptions } from '../sync-options';
import type { SyncTarget } from './query-parameters';

/** Sends the selected request. */
type Send = (callbacks: SyncCallbacks) => RequestHandle | undefined;

/** Selects the request for a load or save. If it can't be sent, logs an error and returns nothing. */
export function chooseRequest(
  method: RequestMethod,
  target: SyncTarget,
  options: SyncOptions,
): Send | undefined {
  const { endpoint, params, apiOptions, collectionField } = options;
  if (endpoint) return (callbacks) => endpoint(method, target, options, callbacks);
  if (options.relate && target.link) return chooseLinkRequest(method, target, target.link, options);
  // A mark needs a saved record. Without an id, the options are passed over and the later checks
  // decide.
  if (target instanceof Bean && target.id && (options.favorite || options.following)) {
    return chooseMark(target, target.id, options);
  }
  if (collectionField) {
    const path = { id: options.beanId ?? '', field: collectionField };
    return (callbacks) => app.api.collection(options.module ?? '', path, params, callbacks, apiOptions);
  }
  // A mixed collection is loaded by a search even without a search term, before its module is
  // considered.
  if (options.query || target instanceof MixedBeanCollection) {
    return (callbacks) => app.api.search(params ?? {}, callbacks, apiOptions);
  }
  if (target.module) {
    // The values are collected when the request is selected, not when it's sent.
    const content = getContent(method, target, options);
    return (callbacks) => app.api.records(method, target.module, content, params, callbacks, apiOptions);
  }
  app.logger.error('Unable to sync model with no module');
  return undefined;
}

function chooseLinkRequest(
  method: RequestMethod,
  target: SyncTarget,
  { name, bean: owner, isNew }: BeanLink,
  options: SyncOptions,
): Send | undefined {
  const { id } = owner;
  if (!id) {
    app.logger.error(`Attempted to load linked context with no id on the linked bean: ${owner}`);
    return undefined;
  }
  // The id in the path is that of the owner. A collection has no `relatedId`, and only a create or
  // update sends values for the related record.
  const path = {
    id,
    link: name,
    relatedId: target instanceof Bean ? target.id : undefined,
    related: isWrite(method) ? getContent(method, target, options) : undefined,
  };
  // The record exists but isn't linked yet, so the link has to be created.
  const verb = method === 'update' && isNew ? 'create' : method;
  return (callbacks) =>
    app.api.relationships(verb, owner.module, path, options.params, callbacks, options.apiOptions);
}

/**
 * The mark is read when the request is sent, so it must already have its new value by then. If
 * both options are set, only the favorite is sent.
 */
function chooseMark(record: Bean, id: string, { favorite, apiOptions }: SyncOptions): Send {
  const { module } = record;
  if (favorite) {
    return (callbacks) => app.api.favorite(module, id, record.isFavorite(), callbacks, apiOptions);
  }
  return (callbacks) => app.api.follow(module, id, Boolean(record.get('following')), callbacks, apiOptions);
}

function getContent(method: RequestMethod, target: SyncTarget, { fields, newId }: SyncOptions): object {
  if (!(target instanceof Bean)) return {};
  if (!isWrite(method)) return target.attributes;
  const values = app.data.getEditableFields(target, fields);
  // A create can bring its own id, but only for a record that has none: `{ name: 'Lime' }` with
  // the `newId` 'n1' becomes `{ name: 'Lime', id: 'n1' }`.
  return method === 'create' && newId && !target.id ? { ...values, id: newId } : values;
}

function isWrite(method: RequestMethod): boolean {
  return method === 'create' || method === 'update';
}
