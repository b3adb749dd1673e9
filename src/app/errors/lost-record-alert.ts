import { app } from '../../framework/app';
import type { Bean } from '../../framework/records/bean';
import type { Attributes } from '../../framework/records/model';
import { nameInSentence } from '../utils/names-in-sentences';
import { addToLastingAlert, showLastingAlert } from './lasting-alert';

/** Tells the user that their change is lost because somebody else has deleted the record. */
export function tellOfLostRecord({ _module, ...values }: Attributes): void {
  warn('WARN_OFFLINE_RECORD_LOST', app.data.createBean(String(_module), values));
}

/** Tells the user that a record couldn't be linked because somebody else has deleted it. */
export function tellOfLostLink(record: Bean): void {
  warn('WARN_MOBILE_LINK_LOST', record);
}

/** Tells the user that they may not link a record. */
export function tellOfRefusedLink(record: Bean): void {
  warn('WARN_MOBILE_LINK_REFUSED', record);
}

/** Like `tellOfLostRecord`, for one of the many changes that can be sent after a long absence. */
export function addLostRecord({ _module, ...values }: Attributes): void {
  const record = app.data.createBean(String(_module), values);
  add('lost_records', ['WARN_OFFLINE_RECORD_LOST', 'WARN_OFFLINE_RECORDS_LOST'], record);
}

/** Like `tellOfLostLink`, for one of many. */
export function addLostLink(record: Bean): void {
  add('lost_links', ['WARN_MOBILE_LINK_LOST', 'WARN_MOBILE_LINKS_LOST'], record);
}

function add(key: string, [one, several]: [one: string, several: string], record: Bean): void {
  const { module, name } = describe(record);
  const news = { id: String(record.id), sentence: write(one, record), name: `${module}: ${name}` };
  addToLastingAlert(key, app.lang.get(several), news);
}

function warn(label: string, record: Bean): void {
  showLastingAlert(`lost_record_${record.id}`, { messages: write(label, record) });
}

function write(label: string, record: Bean): string {
  return app.lang.get(label, undefined, describe(record));
}

function describe(record: Bean) {
  return { module: app.lang.getModuleName(record.module), name: nameInSentence(record) };
}
