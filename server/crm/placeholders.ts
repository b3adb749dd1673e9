import type { Crm } from './crm.ts';
import { readerOf } from './field-readers.ts';
import type { StoredRecord } from './record-store.ts';
import type { CrmUser } from './users.ts';

/**
 * Returns a function that fills the placeholders of an email template, such as "$account_name", with the values of these
 * records and of their accounts. Placeholders for other modules stay.
 */
export function placeholderFiller({ crm, user }: { crm: Crm; user: CrmUser }, records: StoredRecord[]) {
  const accounts = records.flatMap(({ account_id }) => crm.records.find('Accounts', account_id) ?? []);
  const nameOf = ({ _module }: StoredRecord) =>
    crm.schema.module(_module).definition.singular.en_us.toLowerCase();
  return (text: unknown, encode = (value: string) => value) =>
    String(text ?? '').replace(/\$([a-z]+)_(\w+)/g, (placeholder, name: string, field: string) => {
      const record = [...records, ...accounts].find((each) => nameOf(each) === name);
      const read = record && readerOf(crm, user, record._module, field);
      return read ? encode(String(read(record) ?? '')) : placeholder;
    });
}
