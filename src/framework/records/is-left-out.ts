import { isNil } from 'lodash-es';
import type { Bean } from './bean';

/**
 * Whether the server has a value that the record lacks. The device stores an amount without it until the server has
 * calculated it, and keeps a record as it was when the user had fewer rights.
 */
export function isLeftOut(record: Bean, name: string): boolean {
  const { enforced, required } = record.getFieldDefinition(name) ?? {};
  return Boolean(enforced || required) && !record.isNew() && isNil(record.get(name));
}
