import { app } from '../../framework/app';
import { followRules } from '../../framework/components/field-states';
import { toViewField } from '../../framework/components/panel-fields';
import { isCalculatedByServer } from '../../framework/metadata/calculated-by-server';
import type { FieldDefinition, FieldDefinitions, ViewField } from '../../framework/metadata/metadata-types';
import { flattenViewFields } from '../../framework/metadata/view-field-maps';
import { convertAmount } from '../../framework/records/amounts';
import { checkFields } from '../../framework/records/bean-validation';
import { isKnown, isSetByServer } from '../../framework/records/known-values';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { EditView } from './edit-view';

/** Composed fields that are validated as a whole. */
const CHECKED_AS_ONE = ['teamset', 'file'];

/** The fields of a form that must be valid before saving, by name. What the form doesn't show can't be corrected. */
export function getFieldsToValidate(form: EditView, record: TarvoBean): FieldDefinitions {
  const shown = flattenViewFields([...form.relationshipFields, ...form.displayFields]);
  const definitions = Object.entries(shown).flatMap(([name, field]) =>
    // The form can change whether a field is required.
    getCheckedFields(
      Object.assign({ name }, record.getFieldDefinition(name), field, form.getField(name)?.def),
      record,
    ),
  );
  const closed = listClosedFields(form, record);
  const ruled = definitions
    .filter(({ name }) => !closed.includes(name))
    .flatMap((field) => followRules(field, form.getFieldState(record, field.name)));
  return Object.fromEntries(
    ruled
      .filter((field) => canFill(form, record, field))
      .map((field) => [field.name, hasOwnFile(field, record) ? { ...field, required: false } : field]),
  );
}

/** A list of attachments also shows the record's own file, so it isn't empty with that alone. */
function hasOwnFile({ type, modulefield }: FieldDefinition & ViewField, record: TarvoBean): boolean {
  return type === 'multi-attachments' && Boolean(record.get(String(modulefield)));
}

/** The names of the fields that a rule hides or locks, alone or with their group. */
function listClosedFields(form: EditView, record: TarvoBean): string[] {
  const isClosed = ({ name = '' }: ViewField) => {
    const { isHidden, isLocked } = form.getFieldState(record, name);
    return isHidden || isLocked;
  };
  const closed = form.displayFields.flatMap((field) => {
    const { name = '', fields = record.getFieldDefinition(name)?.fields ?? [] } = field;
    const all = [field, ...fields.map(toViewField)];
    return isClosed(field) ? all : all.filter(isClosed);
  });
  return closed.map(({ name = '' }) => name);
}

/** Only what the user can fill is checked, in new and existing records alike. The server judges the rest. */
function canFill(form: EditView, record: TarvoBean, field: FieldDefinition): boolean {
  const isClosed = !app.acl.hasAccessToModel('edit', record, field.name);
  // The server has a value already, even if the app doesn't know it.
  const isThere = !isKnown(record, field.name) || isSetByServer(record, field.name);
  return !isClosed && !isThere && form.canDisplay(field) && !form.getField(field.name)?.isDisabled();
}

/** The members of a composed field are validated instead of it. Values that nobody can enter aren't validated. */
function getCheckedFields(field: FieldDefinition, record: TarvoBean): FieldDefinition[] {
  const { type = '', fields, readonly, required } = field;
  if (fields && !CHECKED_AS_ONE.includes(type)) {
    const names = fields.map((member) => (typeof member === 'string' ? member : member.name));
    return names.flatMap((name) => record.getFieldDefinition(name) ?? []);
  }
  return isCalculatedByServer(field) || (readonly && !required) ? [] : [field];
}

/**
 * A required field that the user has emptied, or an amount that isn't a number, can leave the form with the next choice,
 * or be hidden or locked. Nobody could correct it any more, so it gets its stored value back.
 */
export function refillLostFields(form: EditView, record: TarvoBean): void {
  const closed = listClosedFields(form, record);
  const lost = form.getFieldsToSave().filter((name) => closed.includes(name) || !form.getField(name));
  const stored = { ...record.getDefault(), ...form._modelBackup };
  for (const [name, broken] of Object.entries(checkFields(record, lost))) {
    const field = record.getFieldDefinition(name);
    const { type, id_name = name } = field ?? {};
    if (isSetByServer(record, name) || (!broken.required && !broken.number)) continue;
    const value = type === 'currency' ? convertAmount(name, stored, record.attributes) : stored[name];
    record.set({ [id_name]: stored[id_name], [name]: value });
  }
}
