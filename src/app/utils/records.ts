import { isEmpty, isPlainObject, omit } from 'lodash-es';
import type { Attributes } from '../../framework/records/model';
import { answerWith } from '../../framework/records/sync/answer-with';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { getChangedProps } from '../../framework/utils';
import { isOnline } from './connection';

/**
 * Removes a record that no longer exists on the server from all screens. Acts like a deletion, but sends no request.
 */
export function forgetRecord(record: TarvoBean): void {
  record.destroy({ endpoint: answerWith({}), wait: true, backgroundSync: true });
}

/** Fields that the device adds when it stores a record. They aren't part of its content. */
const DEVICE_FIELDS = ['_last_fetched', '_client_date_modified', '_is_whole', '_known_lists'];

/** Returns whether the record on the screen matches the data. */
export function isModelSynchronized(record: { attributes: Attributes }, data: Attributes): boolean {
  const { attributes } = record;
  if (attributes.date_modified !== data.date_modified) return false;
  if (!isOnline() && attributes._client_date_modified !== data._client_date_modified) return false;
  return isEmpty(getChangedProps(omit(attributes, DEVICE_FIELDS), omit(data, DEVICE_FIELDS)));
}

/** A tag to filter records by. A typed tag has no id. */
export interface SelectedTag {
  id?: string;
  name: string;
  name_lower: string;
  tags__name_lower: string;
}

/** Converts typed or chosen tags to the form that filters compare, with the name in lower case. */
export function normalizeTagFilterDef(values: unknown): SelectedTag[] {
  if (!values || isEmpty(values)) return [];
  return (Array.isArray(values) ? values : [values]).map(normalizeTag);
}

function normalizeTag(tag: unknown): SelectedTag {
  const { id, name, name_lower, tags__name_lower } = isPlainObject(tag)
    ? (tag as Partial<SelectedTag>)
    : { name: String(tag ?? '') };
  const text = String(name ?? '');
  const lowerName = String(name_lower || tags__name_lower || text.toLowerCase());
  return {
    ...(id !== undefined && { id: String(id) }),
    name: text,
    name_lower: lowerName,
    tags__name_lower: lowerName,
  };
}
