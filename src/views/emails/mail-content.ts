import { hasAllRecords } from '../../framework/api/whole-collections';
import { app } from '../../framework/app';
import { isolate } from '../../framework/language/isolate';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { recordsOf } from '../../framework/utils/members';
import { isFilledIn, readLetters } from './email-body';
import { fitNames } from './fields/email-recipients/fit-names';

export const ATTACHMENTS = 'attachments_collection';
export const RECIPIENTS = ['to_collection', 'cc_collection', 'bcc_collection'];

/** How many letters of the recipients a question shows. */
const LONGEST_LIST = 100;

type Compare = (one: unknown, other: unknown) => boolean;

/** What somebody gets with an e-mail, who gets it, and from which account: the fields, and how to compare them. */
const CONTENT: Record<string, Compare> = {
  outbound_email_id: (one, other) => !one || !other || one === other,
  ...Object.fromEntries(RECIPIENTS.map((name) => [name, compareLists('email_address', 'email_address_id')])),
  name: (one, other) => String(one ?? '').trim() === String(other ?? '').trim(),
  description_html: (one, other) => readLetters(one) === readLetters(other),
  [ATTACHMENTS]: compareLists('id'),
};

export const CONTENT_FIELDS = Object.keys(CONTENT);

/** The content of the e-mail in a form, in the format of the server. New parts keep their ids there. */
export function getContent(mail: TarvoBean): Attributes {
  const values = CONTENT_FIELDS.map((name) => {
    const list = mail.getRecords(name);
    const records = list?.map(({ attributes, id, newId }) => ({ ...attributes, id: id ?? newId }));
    return [name, records ? { records } : mail.get(name)];
  });
  return Object.fromEntries(values);
}

/** Names of the fields in which two versions of an e-mail differ. What one of them doesn't tell counts as equal. */
export function findDifferences(one: Attributes, other: Attributes): string[] {
  return Object.entries(CONTENT).flatMap(([name, isSame]) => {
    const isKnown = one[name] !== undefined && other[name] !== undefined;
    return isKnown && !isSame(one[name], other[name]) ? name : [];
  });
}

/** Tells whether people have got this content. When the server sends an e-mail, it fills in the placeholders of its template. */
export function isSentAs(content: Attributes, sent: Attributes): boolean {
  const isFilled = (name: string) =>
    ['name', 'description_html'].includes(name) && isFilledIn(content[name], sent[name]);
  return findDifferences(content, sent).every(isFilled);
}

/** Finds the same entries by the first of these members that both have. */
function compareLists(...members: string[]): Compare {
  const isSame = (one: Attributes, other: Attributes) => {
    const member = members.find((name) => one[name] && other[name]);
    return !member || String(one[member]).toLowerCase() === String(other[member]).toLowerCase();
  };
  const isPartOf = (part: unknown, list: unknown) =>
    !hasAllRecords(list) ||
    recordsOf(part).every((entry) => recordsOf(list).some((each) => isSame(entry, each)));
  return (one, other) => isPartOf(one, other) && isPartOf(other, one);
}

/** The addresses that an e-mail goes to, for a question. */
export function nameRecipients(mail: Attributes): string {
  const people = RECIPIENTS.flatMap((name) => recordsOf(mail[name]));
  const addresses = people.map(({ email_address, parent_name }) =>
    isolate(String(email_address || parent_name || '')),
  );
  const describeRest = (count: number) => app.lang.get('LBL_EMAIL_MORE_RECIPIENTS', undefined, { count });
  return fitNames(addresses.filter(Boolean), LONGEST_LIST, (text) => text.length, describeRest);
}
