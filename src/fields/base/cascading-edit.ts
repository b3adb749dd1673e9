import { isEmpty, isEqual, isNumber } from 'lodash-es';
import { app } from '../../framework/app';
import type { Attributes, SetOptions } from '../../framework/records/model';
import { membersOf } from '../../framework/utils/members';
import type { TarvoField } from './tarvo-field';

/** These fields are only copied to other records when they have a value. */
const NEED_A_VALUE = ['service_start_date', 'service_duration'];

/**
 * Lets the user apply a change of an opportunity to its open revenue line items as well. A check box unlocks the field.
 * While it is checked, the record holds a second copy of the value for the line items.
 */
export function startCascadingEdit(field: TarvoField): void {
  field.isCascade = canCascade(field);
  if (!field.isCascade) return;
  field.cascadeCheckBoxEnabled = hasOpenItems(field);
  field.checkboxLabel = app.lang.get('LBL_CASCADE_RLI_EDIT', 'Opportunities');
  const copy = `${field.name}_cascade`;
  // Unchecking the box empties the copy, which isn't a change then.
  const unchanged = getStored(field)[copy] ?? '';
  // The form can be rendered again after the user has changed the value, or while it takes over that of a colleague.
  field.cascadeChecked = field.model.inSync
    ? (field.model.get(copy) ?? '') !== unchanged
    : hasEnteredValue(field);
  if (!field.cascadeChecked) field.action = 'disabled';
  field.model.set(copy, field.cascadeChecked ? field.model.get(field.name) : unchanged, { silent: true });
  field.listenTo(field.model, `change:${field.name}`, (_model, value, { method }: SetOptions = {}) => {
    // Another value can have another form, whose own field goes on.
    if (field.disposed) return;
    // A colleague's change is theirs alone, and doesn't go to the line items.
    if (method) field.model.set(copy, getStored(field)[copy] ?? '');
    else if (value === '') restore(field);
    else field.model.set(copy, value);
    // The app itself can change a locked field, for example when it restores a draft.
    if (!method && !field.cascadeChecked && hasEnteredValue(field)) setChecked(field, true);
  });
  field.listenTo(field.model, 'change:total_revenue_line_items', () => {
    field.cascadeCheckBoxEnabled = hasOpenItems(field);
    field.render();
  });
  field.on('field:after:render', () => {
    field.$('input[type="checkbox"]').on('click', (event) => onBoxClick(field, event));
  });
}

function canCascade(field: TarvoField): boolean {
  const { isEdit, context, viewDefs, module } = field;
  const isOpportunityAlone =
    module === 'Opportunities' && app.metadata.getModule(module, 'config')?.opps_view_by === 'Opportunities';
  return (
    isEdit &&
    !context.isCreate() &&
    viewDefs.cascadable === true &&
    app.supportedFeatures.cascadeFieldEnabled &&
    !isOpportunityAlone &&
    field._checkAccessToAction('edit')
  );
}

function hasOpenItems({ name, model }: TarvoField): boolean {
  const { total_revenue_line_items: total, closed_revenue_line_items: closed } = model.attributes;
  const value = model.get(name);
  const hasValue = !NEED_A_VALUE.includes(name) || isNumber(value) || !isEmpty(value);
  return hasValue && Number(total) - Number(closed ?? 0) > 0;
}

/** The record as the server has it, once it's loaded. */
function getStored({ context }: TarvoField): Attributes {
  return membersOf(context.get('_modelBackup'));
}

function hasEnteredValue(field: TarvoField): boolean {
  const { name, model } = field;
  const stored = getStored(field);
  return name in stored && !isEqual(stored[name], model.get(name));
}

/** Restores the value that the record had when the screen opened. */
function restore(field: TarvoField): void {
  const { name, model } = field;
  model.set(name, getStored(field)[name]);
  model.set(`${name}_cascade`, '');
}

function setChecked(field: TarvoField, isChecked: boolean): void {
  field.cascadeChecked = isChecked;
  field.setDisabled(!isChecked, { trigger: isChecked });
}

function onBoxClick(field: TarvoField, event: JQuery.ClickEvent): void {
  event.preventDefault();
  event.stopPropagation();
  if (!field.cascadeCheckBoxEnabled) return;
  setChecked(field, event.currentTarget.checked);
  if (!field.cascadeChecked) restore(field);
}
