import { isBoolean, isEmpty, isNumber, isObject, mapValues, pickBy } from 'lodash-es';
import { app } from '../../framework/app';
import { isNeverCopied } from '../../framework/records/copy-rules';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { deepCopy } from '../../framework/utils';

/** Maps fields of the new record to the fields that fill them. */
type FieldMapping = Record<string, string>;

/** The server's description of a module that a lead can be converted to. */
export interface ConversionModule {
  module: string;
  /** The lead can't be converted without a record of this module. */
  required?: boolean;
  /** The new record starts with the lead's values, which are also used to find duplicates. */
  copyData?: boolean;
  fieldMapping?: FieldMapping;
  /** Modules in which a record must be selected first, and the fields to copy from it. */
  dependentModules?: Record<string, { fieldMapping?: FieldMapping }>;
  duplicateCheckOnStart?: boolean;
  /** Without these values, duplicates can't be found. */
  duplicateCheckRequiredFields?: string[];
  /** Fields that are read-only in the form for a new record. */
  hiddenFields?: Record<string, unknown>;
}

/** Creates a new record of the module from the lead's values. */
export function createFromLead(
  { module, copyData, fieldMapping }: ConversionModule,
  lead: TarvoBean,
): TarvoBean {
  const record = app.data.createBean(module);
  if (copyData) record.set(readMapped(lead, { ...mapCommonFields(lead, record), ...fieldMapping }));
  return record;
}

/** Fields that exist in both modules with the same meaning. */
function mapCommonFields(lead: TarvoBean, record: TarvoBean): FieldMapping {
  const names = Object.keys(lead.attributes).filter((name) => {
    const source = lead.getFieldDefinition(name);
    const target = record.getFieldDefinition(name);
    const isSame = source && source.type === target?.type;
    const isCopied = isSame && source.duplicate_on_record_copy !== 'no' && name !== 'id';
    return isCopied && !isNeverCopied(record.module, name) && app.acl.hasAccessToModel('edit', record, name);
  });
  return Object.fromEntries(names.map((name) => [name, name]));
}

/** The values that a record has for the mapped fields of another one, without empty ones. */
export function readMapped(source: TarvoBean, mapping: FieldMapping = {}): Attributes {
  const values = mapValues(mapping, (from) => source.get(from));
  return mapValues(pickBy(values, isCopyable), (value) => (isObject(value) ? deepCopy(value) : value));
}

function isCopyable(value: unknown): boolean {
  return isNumber(value) || isBoolean(value) || !isEmpty(value);
}

/** The modules that first need a record of the given module, including indirect dependencies. */
export function getDependentModules(
  modules: ConversionModule[],
  module: string,
  found = new Set<string>(),
): Set<string> {
  for (const { module: name, dependentModules = {} } of modules) {
    if (!(module in dependentModules) || found.has(name)) continue;
    found.add(name);
    getDependentModules(modules, name, found);
  }
  return found;
}
