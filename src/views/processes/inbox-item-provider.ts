import { compact } from 'lodash-es';
import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { isOn } from '../../framework/utils/is-on';
import { formatNameModel } from '../../framework/utils/names';
import { baseProvider } from '../list/item-data/base-provider';
import type { ProviderDefinition } from '../list/item-data/list-item-data-provider';

/** Due dates within this many days, past or future, are shown relative to now: "in 5 hours". */
const NEAR = 2;

/** The fields that an item shows in addition to its name. */
export const INBOX_FIELDS = [
  'name',
  'full_name',
  'is_a_person',
  'pro_title',
  'cas_due_date',
  'cas_assignment_method',
  'cas_korvel_module',
  'id2',
];

/** Each waiting step of a process has its own address. */
export function buildProcessRoute({ model }: { model: TarvoBean }): string {
  return app.router.buildRoute(model.module, String(model.get('id2')), String(model.id));
}

/** Shows a task of a business process: its record, the process, and the due date. */
export const inboxItemProvider: ProviderDefinition & { name: string } = {
  name: 'dashlet-inbox-list-item',
  prepareItemData(record, view) {
    const data = baseProvider.prepareItemData.call(this, record, view);
    const dueDate = getDueText(record);
    const texts = compact([record.get('pro_title'), dueDate]);
    return {
      ...data,
      title: getTitle(record),
      titlePart: undefined,
      lines: texts.map((text) => [{ text }]),
      // For the templates of extensions
      dueDate,
      isAssigned: record.get('cas_assignment_method') !== 'selfservice',
      titleField: isOn(record.get('is_a_person')) ? 'full_name' : 'name',
    };
  },
};

function getTitle(record: TarvoBean): string {
  const { name, full_name, is_a_person, cas_korvel_module } = record.attributes;
  const person =
    isOn(is_a_person) && (full_name || formatNameModel(String(cas_korvel_module), record.attributes));
  return String(person || name || '');
}

function getDueText(record: TarvoBean): string {
  const value = record.get('cas_due_date');
  if (!value) return '';
  const due = app.date(String(value));
  const isNear = Math.abs(due.diff(app.date(), 'day', true)) <= NEAR;
  const label = app.lang.get(isNear ? 'LBL_ZULO_DUE' : 'LBL_ZULO_DUE_ON', record.module);
  return `${label} ${isNear ? due.fromNow() : due.formatUser()}`;
}
