import { readText } from '../sql/column-values';
import { findShowingEnd, getShownColumns } from '../sql/links';
import {
  type FieldChanges,
  isLinkRow,
  type LinkRow,
  type LogRow,
  type RecordReference,
  SyncActions,
} from '../sql/log-row';
import type { OfflineModel } from '../sql/offline-model';
import { listMoneyFields } from './amounts';
import type { LogUpdate } from './log-update';

/*
 * A waiting change knows the values before it. When an earlier change of the same field is undone, the later one has to
 * start from the value before both. Links take part in this: they change the fields in which a record shows its partner.
 */

interface ShownPartner {
  /** The record that shows the partner. */
  record: RecordReference;
  partner: RecordReference;
  /** What each of its fields shows. */
  fields: Record<string, keyof RecordReference>;
  /** The fields that say which module the partner belongs to, with their values. */
  roles: Record<string, string>;
}

function findShownPartner(model: OfflineModel, row: LinkRow): ShownPartner | undefined {
  const link = model.link(row._tx_related_module, row._tx_link);
  const end = link && findShowingEnd(link);
  if (!end) return undefined;
  const roles = link.type === 'column' ? link.roles : {};
  const [id = '', ...others] = getShownColumns(link, end);
  const named = others.map((column) => [column, column in roles ? 'module' : 'name']);
  const own = { module: link.module, id: row._tx_related_id };
  const related = { module: link.relatedModule, id: row._tx_bean_id };
  return {
    ...(end === 'own' ? { record: own, partner: related } : { record: related, partner: own }),
    fields: { [id]: 'id', ...Object.fromEntries(named) },
    roles,
  };
}

/**
 * The next change of a record's field. The module of a parent goes with its id: a form that replaces the parent by one of
 * the same module only changes the id. A new currency goes with all amounts: a later one was entered in that currency.
 */
export function findNext(
  update: LogUpdate,
  row: LogRow,
  { module, id }: RecordReference,
  name: string,
): LogRow | undefined {
  const { model } = update.session;
  const table = model.table(module);
  const parent = table?.fields.find(({ type_name }) => type_name === name);
  const field = parent?.id_name ?? name;
  const money = table && !isLinkRow(row) && row._tx_updated_fields?.currency_id ? listMoneyFields(table) : [];
  const fields = money.includes(name) ? money : [field];
  return update.waiting.after(row).rows.find((other) => {
    if (!isLinkRow(other)) {
      return other._tx_bean_id === id && fields.some((each) => each in (other._tx_updated_fields ?? {}));
    }
    const shown = findShownPartner(model, other);
    return shown?.record.id === id && field in shown.fields;
  });
}

/** Passes on the value before a change, and the one after it if the next change doesn't have the field. */
export function startFrom(
  update: LogUpdate,
  next: LogRow,
  field: string,
  { before, after = null, isConverted }: Partial<FieldChanges[string]>,
): void {
  if (!isLinkRow(next)) {
    const change = { ...(next._tx_updated_fields?.[field] ?? { after, isConverted }), before };
    update.change({ ...next, _tx_updated_fields: { ...next._tx_updated_fields, [field]: change } });
    return;
  }
  const member = findShownPartner(update.session.model, next)?.fields[field];
  // A removed link comes back as it was.
  if (!member || next._tx_action === SyncActions.UNLINK) return;
  const former = { module: '', id: '', ...next._tx_updated_fields.before, [member]: String(before ?? '') };
  update.change({ ...next, _tx_updated_fields: { ...next._tx_updated_fields, before: former } });
}

/**
 * Lets the change that has replaced a link start from the partner before that link, or from the one that was unlinked.
 * Returns false if the record has got no other partner since then.
 */
export async function passOnPartner(update: LogUpdate, row: LinkRow): Promise<boolean> {
  const shown = findShownPartner(update.session.model, row);
  const [idField = ''] = Object.keys(shown?.fields ?? {});
  const replacing = shown && findNext(update, row, shown.record, idField);
  if (!replacing || replacing._tx_action === SyncActions.UNLINK) return false;
  const { record, fields, roles, partner } = shown;
  const isRemoval = row._tx_action === SyncActions.UNLINK;
  // The record showed another partner than the removed one.
  if (isRemoval && getStart(replacing, idField)) return true;
  const { stored } = isRemoval ? await update.findStored(partner.module, partner.id) : {};
  const before = isRemoval
    ? { ...partner, name: readText(stored ?? {}, 'name') }
    : row._tx_updated_fields.before;
  for (const [field, member] of Object.entries(fields)) {
    const next = findNext(update, row, record, field);
    if (next) startFrom(update, next, field, { before: before?.[member] ?? '', after: roles[field] });
  }
  return true;
}

function getStart(row: LogRow, idField: string): unknown {
  return isLinkRow(row) ? row._tx_updated_fields.before?.id : row._tx_updated_fields?.[idField]?.before;
}
