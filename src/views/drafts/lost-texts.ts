import { compact, isEmpty, isString, map, omit, pick, pickBy, union, uniq, uniqueId } from 'lodash-es';
import { showLastingAlert } from '../../app/errors/lasting-alert';
import { readAddress } from '../../app/navigation/screen-address';
import { canLoadModuleScreen } from '../../app/navigation/screen-checks';
import { findShownField, writeValue } from '../../app/utils/describe-choice';
import { getQuoteFields } from '../../app/utils/quotes';
import { canCreateModule } from '../../framework/access/record-abilities';
import { app } from '../../framework/app';
import { getFieldLabel } from '../../framework/components/field-settings';
import { addInseparable, getPanelFieldNames } from '../../framework/components/panel-fields';
import { isCalculatedByServer } from '../../framework/metadata/calculated-by-server';
import { isTextType } from '../../framework/metadata/field-types';
import type { Attributes } from '../../framework/records/model';
import { isSameValue } from '../../framework/records/same-value';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { isEmptyValue } from '../../framework/utils';
import { type Draft, type KeptDraft, type KeptForm, NOWHERE } from './drafts';

/** The labels of the fields in which the user has written one of these values. A removed field no longer has a label. */
export function labelTexts(record: TarvoBean, values: Attributes, before: Attributes = {}): Draft['labels'] {
  const texts = pickBy(values, (value, name) => isString(value) && value.trim() && value !== before[name]);
  return Object.fromEntries(
    Object.keys(texts).flatMap((name) => {
      const field = record.getFieldDefinition(name);
      const isWritten = isTextType(field?.type) && canWrite(record, name);
      return field && isWritten ? [[name, getFieldLabel(field, record.module)]] : [];
    }),
  );
}

/** What the user has entered in a line item of a record, in one line. Of one that the server has, only texts. */
export function describeItem(item: TarvoBean, record: TarvoBean): string {
  const { module } = item;
  const isNew = item.isNew();
  const before = isNew ? app.data.createBean(module).attributes : item.getSynced();
  const isProposed = (name: string) =>
    [before, record.attributes].some((values) => isSameValue(values[name], item.get(name)));
  const panels = app.metadata.getView(module, 'edit')?.panels ?? [];
  const names = getPanelFieldNames([{ fields: ['name', ...getQuoteFields(module)] }, ...panels], module);
  const entered = names.filter((name) => !isEmptyValue(item.get(name)) && !isProposed(name));
  const fields = uniq(compact(entered.map((name) => findShownField(module, name))));
  // The related records are mostly those of the record.
  const isOwn = (type = '') => (isNew ? !['relate', 'teamset'].includes(type) : isTextType(type));
  const own = fields.filter((field) => isOwn(field.type) && !isCalculatedByServer(field));
  const texts = own.flatMap((field) => {
    const [label, text] = [getFieldLabel(field, module), writeValue(field, item)];
    // A comment is called the same as its text.
    const isNamed = label === app.lang.getModuleName(module);
    return text ? (isNamed ? text : `${label}: ${text}`) : [];
  });
  return texts.join(', ');
}

/**
 * While the user writes in a field, an administrator can remove it, let a formula set it from now on, or close it to the
 * user. Shows these texts, so that the user can copy them, and returns the draft without them. An existing record also gets
 * back the server's values in other fields that have been closed.
 */
export function handOutLostTexts(record: TarvoBean, draft: KeptForm): Draft {
  const { labels, editable, values, before, initial } = draft;
  const texts = Object.keys(labels).filter((name) => !canWrite(record, name));
  handOutTexts({ ...draft, labels: pick(labels, texts), items: [] });
  const closed = initial ? [] : editable.filter((name) => !app.acl.hasAccessToModel('edit', record, name));
  const lost = union(texts, addInseparable(closed, Object.keys(values), record.module));
  return { ...draft, values: omit(values, lost), before: omit(before, lost) };
}

/** An administrator can also remove the whole module, or the right to create its records. Then no form takes the draft. */
export function handOutClosedForms(): void {
  const isClosed = (draft: KeptDraft) => hasTexts(draft) && !canOpen(draft);
  showTexts(app.drafts?.takeAll(app.user.get('id'), isClosed) ?? []);
}

/** Shows the texts of a draft that has no form any more, or no field for them. */
export function handOutTexts(draft: KeptDraft): void {
  if (hasTexts(draft)) showTexts([{ ...draft, ...NOWHERE }]);
}

const hasTexts = ({ labels, items }: KeptDraft) => !isEmpty(labels) || !isEmpty(items);

export function canOpen({ address, module, isNew }: KeptDraft): boolean {
  const isScreenThere = canLoadModuleScreen(readAddress(address).screenOptions ?? {});
  return isScreenThere && (isNew ? canCreateModule(module) : app.acl.hasAccess('access', module));
}

function showTexts(drafts: KeptDraft[]): void {
  if (!drafts.length) return;
  const key = uniqueId('lost_texts_');
  showLastingAlert(key, {
    messages: app.lang.get('ERR_OFFLINE_SYNC_NO_PLACE'),
    list: drafts.flatMap(({ labels, values, items = [] }) => [
      ...map(labels, (label, name) => `${label}: ${values[name]}`),
      ...items,
    ]),
    isForCopying: true,
    readingTime: Infinity,
    onClosed: () => app.drafts?.write(),
  });
  app.drafts?.keepWhileShown(key, drafts);
}

/** Whether the field is still there, and the user may still fill it in. */
export function canWrite(record: TarvoBean, name: string): boolean {
  const field = record.getFieldDefinition(name);
  return Boolean(field) && !isCalculatedByServer(field) && app.acl.hasAccessToModel('edit', record, name);
}
