/*
 * Turns the field lists in a module's view metadata into the ones to show, and writes them back
 * into the panels. Panels of usual views and of those chosen by a dropdown's value take the same
 * path: fields are completed from their definitions, hidden ones dropped, the view's rules applied
 * to the rest, and the parts of a discount joined. The `Place` passed along tells the steps the
 * module, the view and the reduction.
 */
import { isEditableType } from '../field-types';
import { lookUp } from '../look-up';
import type { FieldDefinition, ModuleMetadata, Panel, ViewField } from '../metadata-types';
import { completeFields, type Place, toField } from './panel-fields';
import type { Reduction } from './reduction';

const READONLY_FIELDS = ['date_modified', 'date_entered'];
const HIDDEN_TYPES = ['html', 'encrypt', 'currency_id'];
const HIDDEN_FIELDS = ['currency_symbol'];
const ATTACHMENT_FIELDS = ['attachment_list', 'attachments_collection'];

const DISCOUNT_FIELDS = ['discount_amount', 'discount_select'];

/**
 * Panels get this very object, not a copy, so changing it in one view would change it in the
 * others.
 */
const DISCOUNT: ViewField = {
  name: 'discount_amount',
  label: 'LBL_DISCOUNT_AMOUNT',
  type: 'discount',
  convertToBase: true,
  related_fields: ['discount_select'],
};

const EDITABLE_DISCOUNT: ViewField = {
  name: 'discount',
  type: 'fieldset',
  label: 'LBL_DISCOUNT_AMOUNT',
  orientation: 'horizontal',
  fields: [{ name: 'discount_select', label: 'LBL_DISCOUNT_AS_PERCENT', type: 'discount-select' }, DISCOUNT],
};

type ViewRule = (
  field: ViewField,
  definition: FieldDefinition | undefined,
  place: Place,
) => ViewField | undefined;

/** What a view adds to its fields. Each rule gets the result of the previous one. */
const VIEW_RULES: ViewRule[] = [describeAttachments, describeCascade, restrictEditing, markCollection];

/** Completes the fields in all views of a module. */
export function completeViews(module: ModuleMetadata, moduleName: string, reduction: Reduction): void {
  for (const [view, entry] of Object.entries(module.views ?? {})) {
    for (const panel of entry.meta?.panels ?? [])
      completePanel(panel, { module, moduleName, view, reduction });
  }
  for (const [view, byField] of Object.entries(module.dropdownViews ?? {})) {
    // The levels below a view are the dropdown and its value, such as `stage` and `New`. They can
    // be flattened because the rules depend only on the view.
    const entries = Object.values(byField).flatMap((byValue) => Object.values(byValue));
    const panels = entries.flatMap((entry) => entry.meta?.panels ?? []);
    for (const panel of panels) completePanel(panel, { module, moduleName, view, reduction });
  }
}

function completePanel(panel: Panel, place: Place): void {
  // Joining comes last, so the joined field replaces the fitted parts and doesn't pass through the
  // rules itself. It only looks at the panel's own fields: a `discount_amount` within a group
  // stays as it is.
  panel.fields = joinDiscount(fitFields(completeFields(panel.fields ?? [], place), place), place);
}

/** The members of a group follow the same rules as other fields. */
function fitFields(fields: ViewField[], place: Place): ViewField[] {
  return fields
    .filter((field) => !isHidden(field, place))
    .map((field) => {
      const fitted = fitToView(field, place);
      // Members can be bare names, so they become objects first. The new list goes to the copy,
      // and the given group keeps its own. Groups within groups work too.
      if (field.type === 'fieldset') fitted.fields = fitFields((field.fields ?? []).map(toField), place);
      return fitted;
    });
}

function isHidden({ type = '', name = '' }: ViewField, { view, reduction }: Place): boolean {
  if (HIDDEN_TYPES.includes(type) || HIDDEN_FIELDS.includes(name)) return true;
  // Elsewhere, passwords and images stay: only an edit screen could change the one or upload the
  // other.
  return view === 'edit' && (type === 'password' || (type === 'image' && !reduction.features.fileUpload));
}

function fitToView(field: ViewField, place: Place): ViewField {
  const definition = lookUp(place.module.fields, field.name ?? '');
  const fitted = { ...field };
  // `Object.assign` ignores undefined, so a rule without a result changes nothing. The order
  // matters: `enum-cascade` has become `enum` by the time `restrictEditing` checks whether the
  // type is editable.
  for (const rule of VIEW_RULES) Object.assign(fitted, rule(fitted, definition, place));
  return fitted;
}

function describeAttachments(
  { name = '', modulefield = 'filename' }: ViewField,
  definition: FieldDefinition | undefined,
  { view }: Place,
): ViewField | undefined {
  if (!ATTACHMENT_FIELDS.includes(name)) return undefined;
  // The definition's group names the link: `files` for an `attachment_list` in that group,
  // `attachments` without one.
  const link = definition?.group ?? 'attachments';
  return { link, modulefield, ...(view === 'edit' && { type: 'multi-attachments' }) };
}

/** The user can apply the value to the records that belong to this one. */
function describeCascade({ name, type }: ViewField, _: unknown, { module }: Place): ViewField | undefined {
  return (
    lookUp(module.fields, `${name}_cascade`) && { cascadable: true, type: type?.replace('-cascade', '') }
  );
}

function restrictEditing(
  { name = '', type = '' }: ViewField,
  definition: FieldDefinition | undefined,
  { view, reduction }: Place,
): ViewField | undefined {
  if (view !== 'edit') return undefined;
  // Markup needs an editor, not a single-line input.
  const hasEditor = type !== 'htmleditable' || reduction.hasFieldType(type);
  // Custom types are compared exactly, so `Stars` doesn't match `stars`.
  const isEditable = hasEditor && (isEditableType(type) || reduction.customFieldTypes.includes(type));
  // The server computes such a URL: `gen: '1'` locks the field, while `'0'` or no `gen` leaves it
  // editable.
  const isGenerated = type === 'url' && isNonZero(definition?.gen);
  return isEditable && !isGenerated && !READONLY_FIELDS.includes(name) ? undefined : { view: 'readonly' };
}

/** Whether a flag is anything but 0, false or empty. Numbers can also be given as text. */
function isNonZero(flag: unknown): boolean {
  // Both `0` and `'0'` parse to 0 and give false. `true` and undefined aren't numbers, so their
  // own truthiness counts.
  const number = Number.parseFloat(String(flag));
  return Number.isNaN(number) ? Boolean(flag) : number !== 0;
}

function markCollection(_: ViewField, definition?: FieldDefinition): ViewField | undefined {
  // The definition is asked, not the field, whose type may already be `multi-attachments`.
  return definition?.type === 'collection' ? { isCollection: true } : undefined;
}

/** A discount consists of a number and whether it's a percentage. That's one field, which edit screens show as two. */
function joinDiscount(fields: ViewField[], { view }: Place): ViewField[] {
  const isPart = ({ name = '' }: ViewField) => DISCOUNT_FIELDS.includes(name);
  if (!fields.some(isPart)) return fields;
  const amount = fields.findIndex(({ name }) => name === 'discount_amount');
  // Without an amount, the last index is used. In a detail view, `discount_select, name` has
  // position 1: the first field is dropped, and the discount goes in front of `name`.
  const position = amount < 0 ? fields.length - 1 : amount;
  const joined = view === 'edit' ? EDITABLE_DISCOUNT : DISCOUNT;
  return fields.flatMap((field, index) => [
    ...(index === position ? [joined] : []),
    ...(isPart(field) ? [] : [field]),
  ]);
}
