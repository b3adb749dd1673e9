import { filter, intersection } from 'lodash-es';
import { app } from '../../../framework/app';
import { formatNameModel } from '../../../framework/utils';
import type { ModuleTable } from '../../sql/module-table';

/** The full name of a person, for each field that has it, if a part of it has changed. Nobody enters it as a whole. */
export function composeNames(table: ModuleTable, values: object, changed: string[]): Record<string, string> {
  const parts = Object.values(app.metadata.getModule(table.name, 'nameFormat') ?? {});
  if (!intersection(parts, changed).length) return {};
  const name = formatNameModel(table.name, values);
  return Object.fromEntries(filter(table.fields, { type: 'fullname' }).map((field) => [field.name, name]));
}
