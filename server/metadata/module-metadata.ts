import type { ModuleMetadata } from '../../src/framework/metadata/metadata-types.ts';
import type { ModuleDefinition, SampleField } from '../module-definition.ts';
import { moduleNames } from '../modules/module-names.ts';
import { describeFieldDependencies } from './field-dependencies.ts';

/** The key for a field's name in the labels of its module. */
export function fieldLabelKey(name: string): string {
  return `LBL_${name.toUpperCase()}`;
}

/** Links to the posts about a record, and its changes. */
const stream: SampleField = { type: 'link', module: 'Activities', label: moduleNames.Activities.plural };

/** The fields that clients get. */
export function fieldsOf({ fields, settings }: ModuleDefinition): ModuleDefinition['fields'] {
  return settings?.activityStreamEnabled ? { ...fields, activities: stream } : fields;
}

/** The metadata of a module, as clients get it. */
export function describeModule(module: ModuleDefinition): ModuleMetadata {
  const fields = fieldsOf(module);
  const { views, subpanels, layouts = {}, filters = {}, settings = {}, dependencies = [] } = module;
  const components = subpanels.map((link) => ({
    context: { link },
    label: fieldLabelKey(link),
    layout: 'subpanel',
  }));
  return {
    ...settings,
    fields: mapValues(fields, ({ label: _label, ...field }, name) => ({
      ...field,
      name,
      vname: fieldLabelKey(name),
      ...((field.unified_search || name === 'email1') && { full_text_search: { searchable: true } }),
    })),
    views: mapValues(views, (meta) => ({ meta })),
    layouts: mapValues({ ...layouts, subpanels: { components } }, (meta) => ({ meta })),
    filters,
    dependencies: [...describeFieldDependencies(fields), ...dependencies],
  };
}

function mapValues<Value, Result>(
  values: Record<string, Value>,
  convert: (value: Value, name: string) => Result,
): Record<string, Result> {
  return Object.fromEntries(Object.entries(values).map(([name, value]) => [name, convert(value, name)]));
}
