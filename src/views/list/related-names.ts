import { type Attributes, FROM_SERVER } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';

/** Rows also show the names of other records, such as a contact's account. Lets them follow when such a record is renamed. */
export function followRelatedName(rows: TarvoBean[], { id, name }: Attributes): void {
  if (!name) return;
  for (const row of rows) {
    // Rows have few values, but their module can have thousands of fields.
    const idNames = Object.keys(row.attributes).filter((key) => key !== 'id' && row.get(key) === id);
    if (!idNames.length) continue;
    const shown = [...row.fieldsOfType('relate'), ...row.fieldsOfType('parent')].filter(
      ({ id_name = '', rname = 'name', name: field }) =>
        idNames.includes(id_name) && rname === 'name' && row.has(field),
    );
    row.set(Object.fromEntries(shown.map((field) => [field.name, name])), FROM_SERVER);
  }
}
