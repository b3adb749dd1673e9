import Handlebars from 'handlebars/runtime';
import { pick } from 'lodash-es';
import { supportsFollowing } from '../../app/utils/modules';
import { app } from '../../framework/app';
import { getPanelFieldNames } from '../../framework/components/panel-fields';
import type { FieldDefinition } from '../../framework/metadata/metadata-types';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import { type FieldChanges, isLinkRow, type LogRow, SyncActions } from '../../offline/sql/log-row';
import type { TarvoView } from '../../ui/tarvo-view';

/** A changed field, with its values as the record's own screen shows them. */
export interface ShownChange {
  label: string;
  before?: Handlebars.SafeString | string;
  after: Handlebars.SafeString | string;
}

const FLAGS: Record<string, string> = {
  my_favorite: 'LBL_ACTION_FAVORITE',
  following: 'LBL_ACTION_FOLLOW',
};

/** Fields that say nothing to people. */
const TECHNICAL_FIELDS = ['assigned_user_id', 'deleted', 'currency_id'];

/** Their values are files and lists, of which only the names are known here. */
const SHOWN_AS_TEXT = ['email', 'image', 'file'];

const { CREATE, UPDATE } = SyncActions;

/** What a change did to the fields that the user knows. A change of links has none. */
export function listChanges(row: LogRow, view: TarvoView): ShownChange[] {
  if (isLinkRow(row)) return [];
  const { _tx_bean_module: module, _tx_updated_fields, _tx_action: action } = row;
  const fields = _tx_updated_fields ?? {};
  const isForm = action === CREATE || action === UPDATE;
  const names = isForm
    ? Object.keys(fields).filter((name) => listFormFields(module).includes(name))
    : Object.keys(fields);
  const record = app.data.createBean(module);
  return names.flatMap((name) => {
    const change = fields[name];
    if (!change) return [];
    const label = FLAGS[name];
    if (label) {
      const isShown = name !== 'following' || supportsFollowing(record);
      return isShown ? [{ label: app.lang.get(label), after: String(change.after) }] : [];
    }
    const field = findField(module, name);
    return field ? [showChange(field, fields, record, view)] : [];
  });
}

function listFormFields(module: string): string[] {
  return ['edit', 'detail'].flatMap((view) =>
    getPanelFieldNames(app.metadata.getView(module, view)?.panels, module),
  );
}

/** Nothing for a field that isn't shown. A module that is gone from the server has only names. */
function findField(module: string, name: string): FieldDefinition | undefined {
  if (!app.metadata.getModule(module)) return { name, type: 'varchar' };
  const field = app.metadata.getField({ module, name });
  const isTechnical = TECHNICAL_FIELDS.includes(name) || field?.type === 'id';
  if (!field || (isTechnical && !app.config.offline.debug.render)) return undefined;
  return SHOWN_AS_TEXT.includes(field.type ?? '') ? { ...field, type: 'varchar' } : field;
}

function showChange(
  field: FieldDefinition,
  fields: FieldChanges,
  record: TarvoBean,
  view: TarvoView,
): ShownChange {
  const { name, vname = name } = field;
  const { before, after } = fields[name] ?? {};
  // An amount is in the currency of its time, and a parent of the module of its time.
  const companions = Object.entries(pick(fields, 'currency_id', 'parent_type'));
  const valuesOf = (side: 'before' | 'after'): Attributes =>
    Object.fromEntries(companions.map(([companion, change]) => [companion, change[side]]));
  const isSet = before === 0 || Boolean(before);
  return {
    label: app.lang.get(String(vname), record.module),
    before: isSet ? draw(field, { ...valuesOf('before'), [name]: toText(before) }, record, view) : undefined,
    after: draw(field, { ...valuesOf('after'), [name]: toText(after) }, record, view),
  };
}

/** A list of mail addresses as one line; anything else as it is. */
function toText(value: unknown): unknown {
  const addresses = Array.isArray(value) ? value.map((entry) => membersOf(entry).email_address) : [];
  return addresses.some(Boolean) ? addresses.join(', ') : value;
}

/** Has the field's own component show a value. Only its markup stays. */
function draw(
  field: FieldDefinition,
  values: Attributes,
  record: TarvoBean,
  view: TarvoView,
): Handlebars.SafeString {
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
