import { isBoolean, isEmpty, isEqual, isNumber, isObject } from 'lodash-es';
import { app } from '../../framework/app';
import { isNeverCopied } from '../../framework/records/copy-rules';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { deepCopy } from '../../framework/utils';

/** Field of the new record to the field that it is filled from. */
type FieldMapping = Record<string, string>;

/** What the server says of a module that a lead can be turned into. */
export interface ConversionModule {
  module: string;
  /** Without such a record the lead can't be converted. */
  required?: boolean;
  /** A new record begins with the values of the lead, by which similar ones are found. */
  copyData?: boolean;
  fieldMapping?: FieldMapping;
  /** The modules to choose a record of first, and what is taken over from that. */
  dependentModules?: Record<string, { fieldMapping?: FieldMapping }>;
  duplicateCheckOnStart?: boolean;
  /** Without these values nobody can tell what is similar. */
  duplicateCheckRequiredFields?: string[];
  /** Fields that the form for a new record only shows. */
  hiddenFields?: Record<string, unknown>;
}

/** A new record of the module, as the lead describes it. */
export function createFromLead(
  { module, copyData, fieldMapping }: ConversionModule,
  lead: TarvoBean,
): TarvoBean {
  const record = app.data.createBean(module);
  if (copyData) populateRecord(lead, record, { ...mapCommonFields(lead, record), ...fieldMapping });
  return record;
}

/** Fields that both modules have, and that mean the same in both. */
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

/** Fills a record from another one. Says whether anything has changed. */
export function populateRecord(source: TarvoBean, target: TarvoBean, mapping: FieldMapping = {}): boolean {
  const values = Object.entries(mapping).flatMap(([name, from]): [string, unknown][] => {
    const value = source.get(from);
    const isNews = isCopyable(value) && !isEqual(value, target.get(name));
    return isNews ? [[name, isObject(value) ? deepCopy(value) : value]] : [];
  });
  target.set(Object.fromEntries(values));
  return values.length > 0;
}

function isCopyable(value: unknown): boolean {
  return isNumber(value) || isBoolean(value) || !isEmpty(value);
}

/** The modules for which a record of the given one has to be chosen first, also by way of others. */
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
