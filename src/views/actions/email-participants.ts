import type { BeanCollection } from '../../framework/records/bean-collection';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';

/** One address of a record. */
export interface AddressItem {
  emailId?: string;
  email: string;
  primary?: boolean;
}

export interface MailRequest {
  /** The one address to write to, by its place among all of the record's; the primary one comes first. */
  emailIndex?: number;
  /** The people to write to by recipient field, such as "to_collection". */
  recipients?: Record<string, TarvoBean[]>;
  attachmentsCollection?: BeanCollection;
  /** Of several addresses only the primary one is written to. */
  use_primary?: boolean;
}

/** Whether mails are written in the app, and not in the phone's own mail app. */
export function shouldUseKorvelEmailClient(): boolean {
  return false;
}

/** The address at an index, or without one all addresses to which mail may go. */
export function extractRecordEmailAddress(
  _attributes: Attributes,
  _index = -1,
): AddressItem | AddressItem[] | undefined {
  return undefined;
}

/** The records as they stand in a mail's recipient field. */
export function convertToEmailParticipants(_records: Attributes[], _link: string): TarvoBean[] {
  return [];
}

/** Opens a mail to the record, or to the given recipients. */
export function sendEmailAction(_record?: TarvoBean, _request: MailRequest = {}): void {}

export const emailParticipants = { convertToEmailParticipants, sendEmailAction };
