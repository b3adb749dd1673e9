import dayjs, { type ManipulateType } from 'dayjs';
import { escape as escapeMarkup } from 'lodash-es';
import { ApiError } from '../http/api-error.ts';
import { demand } from './access.ts';
import { isEmpty, toMoment } from './field-kinds.ts';
import { placeholderFiller } from './placeholders.ts';
import type { StoredRecord } from './record-store.ts';
import type { Scope } from './scope.ts';
import { repeat, repeatedDays, zoneOf } from './series.ts';

type Values = Record<string, unknown>;

/** A change to a record after its values are stored. */
export type Change = (record: StoredRecord) => void;

type FollowUp = (scope: Scope, record: StoredRecord | undefined, values: Values) => Change | undefined;

/** What the server does automatically after saving records of some modules. */
const FOLLOW_UPS: Record<string, FollowUp> = {
  Calls: planAppointment,
  Cases: planSolution,
  Meetings: planAppointment,
  Emails: planSending,
  EmailParticipants: planParticipant,
  Escalations: planEscalation,
  Notes: planSharedFile,
  RevenueLineItems: planServiceEnd,
};

/** Prepares the follow-ups of a save. Throws before anything is changed if one of them isn't possible. */
export function planFollowUps(scope: Scope, record: StoredRecord | undefined, values: Values): Change[] {
  const plan = Object.hasOwn(FOLLOW_UPS, scope.module) ? FOLLOW_UPS[scope.module] : undefined;
  return [plan?.(scope, record, values) ?? []].flat();
}

/** Adds the assigned user to the participants of a new appointment. */
function planAppointment(scope: Scope, record: StoredRecord | undefined, values: Values): Change | undefined {
  if (record) return undefined;
  const { crm, user } = scope;
  const isSeries = repeatedDays(values, zoneOf(user)).length > 0;
  return (first) => {
    const owner = crm.records.find('Users', first.assigned_user_id);
    if (owner) crm.relations.connect(first, crm.schema.link(first._module, 'users'), owner);
    if (isSeries) repeat(scope, first);
  };
}

/** Notes when a case was solved, until it is opened again. */
function planSolution(_scope: Scope, record: StoredRecord | undefined): Change {
  const wasSolved = record?.status === 'Closed';
  return (saved) => {
    const isSolved = saved.status === 'Closed';
    if (isSolved !== wasSolved) saved.resolved_datetime = isSolved ? toMoment(new Date().toISOString()) : '';
  };
}

/** Fills in and sends an email as soon as it is ready, and archives it as sent. */
function planSending(
  { crm, user }: Scope,
  record: StoredRecord | undefined,
  values: Values,
): Change | undefined {
  if (values.state !== 'Ready') return undefined;
  const account = String(values.outbound_email_id || record?.outbound_email_id || '');
  if (!Object.hasOwn(user.mailAccounts, account)) {
    throw new ApiError('invalid_parameter', 'This email has no account from which it can be sent');
  }
  return (email) => {
    email.state = 'Archived';
    email.date_sent = toMoment(new Date().toISOString());
    const find = (name: string) => crm.relations.related(email, crm.schema.link('Emails', name));
    const records = [email, ...find('to')].flatMap(
      ({ parent_type, parent_id }) => crm.records.find(String(parent_type), parent_id) ?? [],
    );
    const fill = placeholderFiller({ crm, user }, records);
    email.name = fill(email.name);
    email.description = fill(email.description);
    email.description_html = fill(email.description_html, escapeMarkup);
    crm.outbox.push({
      id: email.id,
      subject: email.name,
      recipients: ['to', 'cc', 'bcc'].flatMap(find).map(({ email_address }) => email_address),
      files: find('attachments').map(({ filename }) => filename),
    });
    const link = crm.schema.link('Emails', 'from');
    if (crm.relations.related(email, link).length > 0) return;
    const sender = crm.records.create('EmailParticipants');
    sender.email_address = /<(.+)>/.exec(user.mailAccounts[account] ?? '')?.[1];
    Object.assign(sender, { parent_type: 'Users', parent_id: user.id });
    crm.relations.connect(email, link, sender);
  };
}

/** Clients send the id of a participant's address. */
function planParticipant(
  { crm }: Scope,
  _record: StoredRecord | undefined,
  values: Values,
): Change | undefined {
  const address = crm.addresses.find(values.email_address_id);
  return (
    address &&
    ((participant) => {
      participant.email_address = address.email_address;
    })
  );
}

/** A new attachment gets its own copy of a file that the server has: of a document, or of another email. */
function planSharedFile(
  { crm, user }: Scope,
  record: StoredRecord | undefined,
  { korvel_document_id, file_source, upload_id }: Values,
): Change | undefined {
  const [module, id] = file_source === 'Notes' ? ['Notes', upload_id] : ['Documents', korvel_document_id];
  if (record || isEmpty(id)) return undefined;
  const owner = crm.records.get(module, id);
  demand(user, 'view', module, owner);
  const file = crm.files.get(owner, 'filename');
  return file && ((note) => crm.files.attach(note, 'filename', 'file', file));
}

/** A record is escalated while at least one of its escalations is open. */
function planEscalation({ crm }: Scope): Change {
  return ({ parent_type, parent_id }) => {
    const parent = crm.records.find(String(parent_type), parent_id);
    if (!parent) return;
    const isOpen = (other: StoredRecord) => other.parent_id === parent_id && other.status !== 'Solved';
    parent.is_escalated = [...crm.records.all('Escalations')].some(isOpen);
    crm.records.touch(parent);
  };
}

/** A service ends one day before the next one would start. */
function planServiceEnd(): Change {
  return (item) => {
    const {
      service,
      service_start_date: start,
      service_duration_value: length,
      service_duration_unit,
    } = item;
    const isKnown = service && !isEmpty(start) && !isEmpty(service_duration_unit);
    const unit = String(service_duration_unit) as ManipulateType;
    const next = dayjs(String(start)).add(Number(length), unit);
    item.service_end_date = isKnown ? next.subtract(1, 'day').format('YYYY-MM-DD') : '';
  };
}
