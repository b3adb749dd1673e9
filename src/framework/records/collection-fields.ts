/*
 * Gives a collection-type field of a record its collection and keeps the two in step. The
 * collection sits in the record's attributes, where reading creates it on demand and writing
 * either swaps it or refills it. In each case the record listens to the collection, so that a
 * change of its records is reported as a change of the field.
 */
import { isObject, isPlainObject } from 'lodash-es';
import { app } from '../app';
import { membersOf } from '../utils/members';
import type { Bean } from './bean';
import type { BeanSource } from './bean-collection';
import { getLinkNames } from './link-names';
import { MixedBeanCollection } from './mixed-bean-collection';
import { Model, type SetOptions } from './model';

/** The collection of a collection-type field, created on first use. Undefined if the field has no links. */
export function getCollectionField(record: Bean, name: string): MixedBeanCollection | undefined {
  const present = record.attributes[name];
  if (present instanceof MixedBeanCollection) return present;
  const links = getLinkNames(record.getFieldDefinition(name)?.links);
  if (!links.length) return undefined;
  const collection = app.data.createMixedBeanCollection(null, {
    links: Object.fromEntries(links.map((link) => [link, record.getRelatedCollection(link)])),
    parentBean: record,
    collectionField: name,
  });
  // Written straight to the attributes, so creating the collection on a read triggers no change
  // event.
  record.attributes[name] = collection;
  announceChanges(record, name, collection);
  return collection;
}

/** Replaces the field's collection, or fills it with records or with a page of an answer. */
export function setCollectionField(record: Bean, name: string, content: unknown, options?: SetOptions): void {
  if (content instanceof MixedBeanCollection) {
    replaceCollection(record, name, content, options);
    return;
  }
  const collection = getCollectionField(record, name);
  if (!collection) return;
  // An answer like { records: [a, b], next_offset: 5 } splits into the records and a page of {
  // next_offset: 5 }, which is copied to the collection. Other content counts as the records
  // themselves, be it an array or a single one.
  const { records, ...page } = isPlainObject(content) ? membersOf(content) : { records: content };
  Object.assign(collection, page);
  collection.offset = collection.next_offset ?? {};
  collection.reset([records].flat().filter(isSource), options);
}

function isSource(value: unknown): value is BeanSource {
  return isObject(value);
}

function replaceCollection(
  record: Bean,
  name: string,
  collection: MixedBeanCollection,
  options?: SetOptions,
): void {
  const present = record.attributes[name];
  // Going on with the same collection would add a second listener, and each update would then be
  // announced twice.
  if (collection === present) return;
  if (present instanceof MixedBeanCollection) record.stopListening(present);
  Model.prototype.set.call(record, name, collection, options);
  announceChanges(record, name, collection);
}

/** Adding or removing records counts as a change of the field. */
function announceChanges(record: Bean, name: string, collection: MixedBeanCollection): void {
  record.listenTo(collection, 'update reset', (_collection: unknown, options: unknown) => {
    record.trigger(`change:${name}`, record, collection, options);
  });
}
