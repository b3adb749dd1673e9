import { isInt64 } from '../../app/utils/values';
import { getSplitPhoneNumbers } from '../../plugins/phone-numbers';

/** A person or company who can call. */
export interface CallerIdContact {
  id: string;
  module: string;
  name: string;
  dateModified: string;
  /** Digits only. They are stored as text, because long numbers would lose precision. */
  phoneNumbers: string[];
  deleted: boolean;
}

export type ServerRecord = Record<string, unknown>;

export function toContact(record: ServerRecord, phoneFields: string[]): CallerIdContact {
  const read = (name: string) => String(record[name] ?? '');
  return {
    id: read('id'),
    module: read('_module'),
    name: read('full_name') || `${read('first_name')} ${read('last_name')}`,
    dateModified: read('date_modified'),
    phoneNumbers: phoneFields.flatMap((name) => readNumbers(read(name))),
    deleted: Boolean(record.deleted),
  };
}

function readNumbers(text: string): string[] {
  return getSplitPhoneNumbers(text)
    .flatMap((entry) => Object.values(entry))
    .map((number) => number.replace(/[^0-9]/g, ''))
    .filter((digits) => digits && isInt64(digits));
}
