import { intersection } from 'lodash-es';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { formatNameModel } from '../../framework/utils';

const PERSON_PARTS = ['first_name', 'last_name', 'salutation', 'title'];

/** Updates a record's composed name when one of its parts changes. Returns the fields that change with the parts. */
export function updateComposedName(record: TarvoBean, changed: string[]): string[] {
  const name = record.getFieldDefinition('name');
  const members = (name?.fields ?? []).map((field) => (typeof field === 'string' ? field : field.name));
  const [first] = members;
  if (!first || !intersection(members, changed).length) return [];
  const isPerson = [name, record.getFieldDefinition('full_name')].every(
    (field) => field?.group === 'last_name',
  );
  if (isPerson && intersection(PERSON_PARTS, changed).length) {
    const text = formatNameModel(record.module, record.attributes);
    record.set({ name: text, full_name: text });
    return ['name', 'full_name'];
  }
  record.set('name', record.get(first));
  return ['name'];
}
