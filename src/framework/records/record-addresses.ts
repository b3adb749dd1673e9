import { isEmpty } from 'lodash-es';
import { app } from '../app';
import type { FieldDefinition } from '../metadata/metadata-types';
import type { Bean } from './bean';

/** Fields by the name of their group. */
export type FieldGroups = Record<string, FieldDefinition[]>;

/** The parts of an address, such as street and city. */
export type AddressParts = Record<string, unknown>;

/** The addresses that aren't empty, each with its label as the key. */
export function getAddresses(record: Bean, groups: FieldGroups): Record<string, AddressParts>[] {
  return Object.entries(groups).flatMap(([name, fields]) => {
    const group = withoutCustomMark(name);
    const parts = getParts(record, group, fields);
    return isEmpty(parts) ? [] : [{ [app.lang.get(`LBL_${group.toUpperCase()}`, record.module)]: parts }];
  });
}

function getParts(record: Bean, group: string, fields: FieldDefinition[]): AddressParts {
  const filled = fields.filter((field) => record.get(field.name));
  return Object.fromEntries(
    filled.map((field) => [
      withoutCustomMark(field.name.replace(`${group}_`, '')),
      getText(field, record.get(field.name), record),
    ]),
  );
}

function getText(field: FieldDefinition, value: unknown, record: Bean): unknown {
  const list = record.getFieldDefinition(field.name)?.options;
  if (field.type !== 'enum' || typeof list !== 'string') return value;
  return app.lang.getAppListStrings(list)[String(value)] ?? value;
}

/** The names of custom fields end with "_c". */
function withoutCustomMark(name: string): string {
  return name.replace(/_c$/, '');
}
