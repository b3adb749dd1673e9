import { pick, uniqBy } from 'lodash-es';
import { getUserEmailClient } from '../../app/device/email-client';
import { checkConnection } from '../../app/utils/connection';
import { canTakeMail, chooseAddress, type EmailEntry, readAddresses } from '../../fields/email/addresses';
import { app } from '../../framework/app';
import type { BeanCollection } from '../../framework/records/bean-collection';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { formatNameModel } from '../../framework/utils';

/** A single address of a record. */
export interface AddressItem {
  emailId?: unknown;
  email: string;
  /** Not set if the record has its only address as text. */
  primary?: boolean;
}

export interface MailRequest {
  /** The index of the address to use, among all of the record's addresses. The primary one comes first. */
  emailIndex?: number;
  /** The recipients' values by recipient field, for example "to_collection". */
  recipients?: Record<string, Attributes[]>;
  attachmentsCollection?: BeanCollection;
  /** Only use the first valid address of each record, which is the primary one if that is valid. */
  use_primary?: boolean;
}

/** True if the user writes e-mails in this app, false if they use the phone's mail app. */
export function shouldUseKorvelEmailClient(): boolean {
  const isChosen = getUserEmailClient() === 'korvel';
  return isChosen && app.acl.hasAccess('edit', 'Emails');
}

/** Returns the address at an index of the list. Without an index, returns all valid addresses. */
export function extractRecordEmailAddress(
  { email, email_address_id }: Attributes,
  index = -1,
): AddressItem | AddressItem[] | undefined {
  if (typeof email === 'string' && email) return { emailId: email_address_id, email };
  const entries = getEntries(email);
  const designated = entries[index];
  if (designated) return toItem(designated);
  return entries.length ? entries.filter(canTakeMail).map(toItem) : undefined;
}

/** The valid addresses of a record, with their indexes among all of its addresses. */
export function getMailChoices({ email }: Attributes): { email: string; emailIndex: number }[] {
  return getEntries(email).flatMap((entry, emailIndex) =>
    canTakeMail(entry) ? { email: entry.email_address, emailIndex } : [],
  );
}

function getEntries(email: unknown): EmailEntry[] {
  return readAddresses(email).filter(({ email_address }) => email_address);
}

function toItem({ email_address_id, email_address, primary_address }: EmailEntry): AddressItem {
  return { emailId: email_address_id, email: email_address, primary: primary_address };
}

/**
 * The values that an e-mail stores for records that already represent an address. For all others, it stores the record
 * itself.
 */
const KEPT_VALUES: Record<string, (values: Attributes) => Attributes> = {
  EmailAddresses: ({ id, ...values }) => ({
    ...pick(values, 'email_address', 'invalid_email', 'opt_out'),
    email_address_id: id,
  }),
  EmailParticipants: (values) =>
    pick(values, 'parent', 'parent_type', 'parent_id', 'parent_name', 'email_address', 'email_address_id'),
};

/**
 * Converts records to the format of an e-mail's recipient fields. Leaves out records without an address, and further ones with
 * the same address.
 */
export function convertToEmailParticipants(records: Attributes[], link: string): TarvoBean[] {
  const participants = records.flatMap((values) => {
    const participant = (KEPT_VALUES[String(values._module)] ?? describePerson)(values);
    // The server also finds an address by its id.
    const hasAddress = participant?.email_address || participant?.email_address_id;
    return hasAddress ? app.data.createBean('EmailParticipants', { ...participant, _link: link }) : [];
  });
  return uniqBy(participants, ({ attributes: { email_address, email_address_id } }) =>
    String(email_address || email_address_id).toLowerCase(),
  );
}

function describePerson(values: Attributes): Attributes | undefined {
  const address = chooseAddress(values.email);
  if (!address) return undefined;
  const { email_address, email_address_id = values.email_address_id } = address;
  const { id, _acl = {}, _erased_fields = [] } = values;
  const module = String(values._module);
  const { headerField } = app.contextMetaManager.getContextMeta('detail', module) ?? {};
  const name = formatNameModel(module, values) || values[headerField?.name ?? 'name'];
  return {
    parent: { _acl, _erased_fields, type: module, id, name },
    parent_type: module,
    parent_id: id,
    parent_name: name,
    // Different screens read different properties.
    email: email_address,
    email_address,
    email_address_id,
  };
}

/** Opens a new e-mail to the record or the given recipients. Without either, it has no recipients yet. */
export function sendEmailAction(record?: TarvoBean, request: MailRequest = {}): void {
  if (!checkConnection('send_email_warning')) return;
  if (shouldUseKorvelEmailClient()) {
    app.controller.navigate('#Emails/create', { data: describeMail(record, request) });
  } else app.deviceServices.sendEmail(getAddresses(record, request));
}

/** The initial values for the app's own e-mail screen. */
function describeMail(record: TarvoBean | undefined, request: MailRequest): Attributes {
  const { recipients, attachmentsCollection, emailIndex } = request;
  const common = attachmentsCollection && { attachmentsCollection };
  if (recipients) return { recipients, ...common };
  if (!record) return { ...common };
  const { id, module, attributes } = record;
  const [address] = [extractRecordEmailAddress(attributes, emailIndex)].flat();
  const name = attributes.full_name || attributes.name;
  const recipient = {
    _module: module,
    ...attributes,
    name,
    email: address?.email,
    email_address_id: address?.emailId,
  };
  const source = { id, name, parent_id: id, parent_name: name, parent_type: module };
  return {
    recipients: { to_collection: [recipient] },
    sourceModel: app.data.createBean(module, source),
    ...common,
  };
}

function getAddresses(record: TarvoBean | undefined, request: MailRequest): string[] {
  const { recipients, emailIndex = -1, use_primary = true } = request;
  const readItems = (values: Attributes, index?: number) =>
    [extractRecordEmailAddress(values, index) ?? []].flat();
  if (record && emailIndex >= 0) return readItems(record.attributes, emailIndex).map(({ email }) => email);
  const people = recipients ? Object.values(recipients).flat() : [record?.attributes ?? {}];
  const addresses = people
    .flatMap((values) => readItems(values).slice(0, use_primary ? 1 : undefined))
    .map(({ email }) => email);
  return uniqBy(addresses, (address) => address.toLowerCase());
}

/** The functions that other areas and extensions use for e-mails to records. */
export const emailParticipants = {
  convertToEmailParticipants,
  extractRecordEmailAddress,
  sendEmailAction,
  shouldUseKorvelEmailClient,
};

declare module '../../framework/app' {
  interface Services {
    emailParticipants: typeof emailParticipants;
  }
}
