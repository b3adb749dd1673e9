import Handlebars from 'handlebars/runtime';
import { isEqual, isNil, isPlainObject, pick } from 'lodash-es';
import { supportsFollowing } from '../../app/utils/modules';
import { getQuoteFields } from '../../app/utils/quotes';
import { app } from '../../framework/app';
import { getPanelFieldNames } from '../../framework/components/panel-fields';
import type { FieldDefinition } from '../../framework/metadata/metadata-types';
import { listConditionalFields } from '../../framework/metadata/view-field-maps';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import { type FieldChanges, isFailed, isLinkRow, SyncActions } from '../../offline/sql/log-row';
import { listFields } from '../../offline/storage/log/waiting-changes';
import type { LogEntry } from '../../offline/storage/offline-storage';
import type { TarvoView } from '../../ui/tarvo-view';

/** A changed field, with its values formatted as on the record's own screen. */
export interface ShownChange {
  label: string;
  before?: Handlebars.SafeString | string;
  after: Handlebars.SafeString | string;
}

const FLAGS: Record<string, string> = {
  my_favorite: 'LBL_ACTION_FAVORITE',
  following: 'LBL_ACTION_FOLLOW',
};

/** Fields that mean nothing to users. */
const TECHNICAL_FIELDS = ['assigned_user_id', 'deleted', 'currency_id', 'parent_type'];

/** The values of these types are files and lists. Only their names are available here. */
const SHOWN_AS_TEXT = ['email', 'image', 'file'];

const { CREATE, UPDATE } = SyncActions;

/** Lists what a change did to the fields that the user knows. Changes of links have none. */
export function listChanges(row: LogEntry, view: TarvoView): ShownChange[] {
  if (isLinkRow(row)) return [];
  const { _tx_bean_module: module, _tx_updated_fields, _tx_action: action } = row;
  const fields = _tx_updated_fields ?? {};
  const isForm = (action === CREATE || action === UPDATE) && app.metadata.getModule(module) !== undefined;
  const inForm = isForm ? listFormFields(module) : [];
  const names = listFields(fields).filter((name) => !isForm || inForm.includes(name) || isRemoved(row, name));
  // The record has rights of its own, and says whether its discount is a percentage.
  const record = app.data.createBean(module, pick(row.bean, '_acl', 'discount_select'));
  return names.flatMap((name) => {
    const change = fields[name];
    if (!change) return [];
    const label = FLAGS[name];
    if (label) {
      const isShown = name !== 'following' || supportsFollowing(record);
      return isShown ? [{ label: app.lang.get(label), after: String(change.after) }] : [];
    }
    // The other time of a moved appointment is sent with it.
    if (isEqual(change.before, change.after)) return [];
    const field = isRemoved(row, name) ? { name, type: 'varchar' } : findField(module, name);
    return field ? [showChange(field, fields, record, view)] : [];
  });
}

/**
 * What the user has entered must not stay hidden because the module no longer exists for them, or because the server has
 * refused it for the lack of its field. Only the name of such a field is known.
 */
function isRemoved(row: LogEntry, name: string): boolean {
  const { _tx_bean_module: module } = row;
  // Copied from the record that `parent_name` names. It never has a field of its own.
  if (name === 'parent') return false;
  return app.metadata.getModule(module) ? isFailed(row) && !app.metadata.getField({ module, name }) : true;
}

function listFormFields(module: string): string[] {
  const panels = ['edit', 'detail'].flatMap((view) => [
    ...(app.metadata.getView(module, view)?.panels ?? []),
    { fields: listConditionalFields(app.metadata.getDropdownViews(module, view)) },
  ]);
  return getPanelFieldNames([...panels, { fields: getQuoteFields(module) }], module);
}

/** Returns nothing for a field that isn't shown. */
function findField(module: string, name: string): FieldDefinition | undefined {
  const field = app.metadata.getField({ module, name });
  const isTechnical = TECHNICAL_FIELDS.includes(name) || field?.type === 'id';
  if (!field || (isTechnical && !app.config.offline.debug.render)) return undefined;
  const { type = '' } = field;
  const shown = SHOWN_AS_TEXT.includes(type) ? 'varchar' : (app.metadata.fieldTypeMap[type] ?? type);
  return { ...field, type: name === 'discount_amount' ? 'discount' : shown };
}

function showChange(
  field: FieldDefinition,
  fields: FieldChanges,
  record: TarvoBean,
  view: TarvoView,
): ShownChange {
  const { name, vname = name } = field;
  const label = app.lang.get(String(vname), record.module);
  if (isClosed(name, record)) return { label, after: app.lang.get('LBL_NO_FIELD_ACCESS') };
  const { before, after, isLeftToServer } = fields[name] ?? {};
  // Format an amount in the currency it had then, and a parent with the module it had then.
  const companions = Object.entries(pick(fields, 'currency_id', 'parent_type', 'discount_select'));
  const valuesOf = (side: 'before' | 'after'): Attributes =>
    Object.fromEntries(companions.map(([companion, change]) => [companion, change[side]]));
  const isSet = before === 0 || Boolean(before);
  const isAwaited = isLeftToServer && isNil(after);
  return {
    label,
    before: isSet ? draw(field, { ...valuesOf('before'), [name]: toText(before) }, record, view) : undefined,
    after: isAwaited
      ? app.lang.get('LBL_MOBILE_NOT_CALCULATED')
      : draw(field, { ...valuesOf('after'), [name]: toText(after) }, record, view),
  };
}

/** The user has lost the right to see the field since the change. There are no rights for a field that was removed. */
function isClosed(name: string, record: TarvoBean): boolean {
  const isKnown = app.metadata.getField({ module: record.module, name }) !== undefined;
  return isKnown && !app.acl.hasAccessToModel('read', record, name);
}

/** Converts a list of email addresses to one line. Returns other values unchanged. */
function toText(value: unknown): unknown {
  const addresses = Array.isArray(value) ? value.map((entry) => membersOf(entry).email_address) : [];
  return addresses.some(Boolean) ? addresses.join(', ') : value;
}

/** Names the records of a list, such as tags or attachments. */
function writePlain(value: unknown): string {
  const entries = [membersOf(value).records ?? value ?? []].flat();
  return entries.map((entry) => (isPlainObject(entry) ? membersOf(entry).name : entry)).join(', ');
}

/**
 * Renders a value with the field's own component, and keeps only the markup. Components hide the values of a field that
 * was removed.
 */
function draw(
  field: FieldDefinition,
  values: Attributes,
  record: TarvoBean,
  view: TarvoView,
): Handlebars.SafeString | string {
  if (!app.metadata.getField({ module: record.module, name: field.name }))
    return writePlain(values[field.name]);
  record.set(values, { silent: true });
  const component = app.view.createField({
    def: field,
    viewDefs: field,
    view,
    model: record,
    module: record.module,
    viewName: 'detail',
  });
  component.render();
  const markup = component.$('.field-detail__value').html() ?? component.$el.html();
  view.fields.delete(component.sfId);
  component.dispose();
  return new Handlebars.SafeString(markup);
}
