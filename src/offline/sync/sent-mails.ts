import { intersection, isEmpty, mapValues } from 'lodash-es';
import { showLastingAlert } from '../../app/errors/lasting-alert';
import { getReadableText } from '../../app/utils/readable-text';
import { app } from '../../framework/app';
import { isolate } from '../../framework/language/isolate';
import type { Attributes } from '../../framework/records/model';
import type { ServerCalls } from '../requests/server-calls';
import { isLinkRow, type LogRow, type RecordRow, SyncActions } from '../sql/log-row';
import { announceUpdate } from '../storage/log/storage-events';
import type { OfflineStorage, StoredRecord } from '../storage/offline-storage';
import type { NewerRecord } from '../storage/push-outcome';

/*
 * A draft can be sent elsewhere while changes of it wait on the device. Its archived version has to say what people got,
 * so only the changes that file the e-mail are still sent. The user gets back the texts of the others.
 */

const { UPDATE, DELETE } = SyncActions;

const TEXTS = ['name', 'description_html'];
const CONTENT = [...TEXTS, 'description', 'outbound_email_id', 'attachments_collection'];

/** The server adds people to an e-mail without comparing versions, so this asks whether it has been sent. */
export async function findSentMail(
  storage: OfflineStorage,
  server: ServerCalls,
  row: LogRow,
): Promise<NewerRecord | undefined> {
  const id = isOfPeople(row) && row._tx_related_id;
  if (!id || !(await isDraft(storage, id))) return undefined;
  const mail = await server.askRecords<NewerRecord>({ module: 'Emails', id }, {}, {});
  return isSent(mail) ? mail : undefined;
}

/** Drops the waiting changes of what people get with an e-mail, if the server's version of it was sent. */
export async function leaveSentMail(
  storage: OfflineStorage,
  row: LogRow,
  mail: NewerRecord,
  stored?: StoredRecord,
): Promise<void> {
  const isMail = isOfPeople(row) || row._tx_bean_module === 'Emails';
  if (!isMail || !isSent(mail)) return;
  const { log, copies } = storage;
  const rows = await log.list();
  const deletion = rows.find((each) => each._tx_action === DELETE && each._tx_bean_id === mail.id);
  // The user has thrown away a draft, and not the e-mail that people got.
  if (deletion && stored?.state === 'Draft') await log.rollbackTransaction(deletion._tx_uid);
  if (!(await isDraft(storage, mail.id))) return;
  const people = rows.filter((each) => isOfPeople(each) && each._tx_related_id === mail.id);
  const changes = rows.filter((each): each is RecordRow => isChangeOf(each, mail.id));
  for (const { _tx_uid } of people) await log.rollbackTransaction(_tx_uid);
  const last = changes.at(-1);
  if (last) await log.resolve(last, { kind: 'given up', record: mail, fields: [...CONTENT, 'state'] });
  else await copies.saveRecords({ module: 'Emails', records: [mail], isWhole: true });
  announceUpdate('Emails', mail.id);
  const values = changes.map(({ _tx_updated_fields }) => mapValues(_tx_updated_fields ?? {}, 'after'));
  const latest: Attributes = Object.assign({}, ...values);
  // The user can have made the same change where the e-mail was sent.
  const lost = CONTENT.filter((name) => name in latest && latest[name] !== mail[name]);
  if (!people.length && !lost.length && !deletion) return;
  const texts = intersection(TEXTS, lost).map((name) => getReadableText(String(latest[name] ?? '')));
  showLastingAlert(`sent_elsewhere_${mail.id}`, {
    messages: app.lang.get('LBL_MOBILE_EMAIL_SENT_ELSEWHERE', undefined, {
      subject: isolate(String(mail.name ?? '')),
    }),
    list: texts,
    isForCopying: !isEmpty(texts),
    readingTime: Infinity,
  });
}

function isOfPeople({ _tx_bean_module: module, _tx_related_module: owner }: LogRow): boolean {
  return module === 'EmailParticipants' && owner === 'Emails';
}

function isChangeOf(row: LogRow, id: string): boolean {
  return !isLinkRow(row) && row._tx_action === UPDATE && row._tx_bean_id === id;
}

/** Whether the e-mail was a draft when the device last heard of it. */
async function isDraft({ records }: OfflineStorage, id: string): Promise<boolean> {
  return (await records.read('Emails', id))?.state === 'Draft';
}

function isSent({ state }: NewerRecord): boolean {
  return state === 'Archived';
}
