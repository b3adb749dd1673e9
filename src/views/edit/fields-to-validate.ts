import { app } from '../../framework/app';
import { followRules } from '../../framework/components/field-states';
import type { FieldDefinition, FieldDefinitions } from '../../framework/metadata/metadata-types';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { EditView } from './edit-view';

/** Composed fields that are validated as a whole. */
const CHECKED_AS_ONE = ['teamset', 'file'];

/** The fields of a form that must be valid before saving, by name. */
export function getFieldsToValidate(form: EditView, record: TarvoBean): FieldDefinitions {
  const names = Object.keys(app.metadata.getViewFields({ module: record.module, view: 'edit' }));
  const definitions = names.flatMap((name) => {
    const definition = record.getFieldDefinition(name);
    const settings = form.getField(name)?.def;
    // The form can change whether a field is required.
    return definition || settings
      ? getCheckedFields(Object.assign({ name }, definition, settings), record)
      : [];
  });
  const ruled = definitions.flatMap((field) => followRules(field, form.getFieldState(record, field.name)));
  const isFilledByApp = form.isCreate && !form.context.get('duplicate');
  const checked = isFilledByApp
    ? ruled
    : ruled.filter((field) => app.acl.hasAccessToModel('edit', record, field.name) && form.canDisplay(field));
  return Object.fromEntries(checked.map((field) => [field.name, field]));
}

/** The members of a composed field are validated instead of it. Values that the server calculates aren't validated. */
function getCheckedFields(field: FieldDefinition, record: TarvoBean): FieldDefinition[] {
  const { type = '', fields, calculated, enforced, required } = field;
  if (fields && !CHECKED_AS_ONE.includes(type)) {
    const names = fields.map((member) => (typeof member === 'string' ? member : member.name));
    return names.flatMap((name) => record.getFieldDefinition(name) ?? []);
  }
  return calculated && enforced && !required ? [] : [field];
}
