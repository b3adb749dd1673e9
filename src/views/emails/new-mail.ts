import { intersection, mapValues, uniqBy } from 'lodash-es';
import { ServerAnswers } from '../../app/field-rules/server-answers';
import { formatMoment } from '../../fields/date/date-text';
import { readAddresses } from '../../fields/email/addresses';
import { app } from '../../framework/app';
import { getLinkNames } from '../../framework/records/link-names';
import type { Attributes } from '../../framework/records/model';
import { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import { toHtml } from '../../framework/utils/text';
import { appendQuote } from './email-body';
import type { EmailComposeView } from './email-compose-view';
import { copyAttachment } from './fields/email-attachments/email-attachments-field';
import { ATTACHMENTS, RECIPIENTS } from './mail-content';

const COPIES = RECIPIENTS.slice(1);
const FROM_SOURCE = ['parent', 'parent_id', 'parent_name', 'parent_type', 'team_name'];

/** What a new e-mail begins with: people, files, subject and quoted text. They depend on what it was started from. */
export class NewMail {
  readonly #form: EmailComposeView;

  constructor(form: EmailComposeView) {
    this.#form = form;
  }

  /** Takes over people, files and where the e-mail belongs, from a record or from the e-mail that it answers. */
  takeOver(mail: TarvoBean, source?: TarvoBean): void {
    const { recipients, attachmentsCollection } = this.#form.options.data ?? {};
    const lists = recipients ? membersOf(recipients) : this.#getAnsweredPeople(source);
    for (const [name, people] of Object.entries(lists)) {
      const [link = ''] = getLinkNames(mail.getFieldDefinition(name)?.links);
      const records = Array.isArray(people) ? people.map(toAttributes) : [];
      mail.getRecords(name)?.add(app.emailParticipants.convertToEmailParticipants(records, link));
    }
    if (attachmentsCollection instanceof Object && 'models' in attachmentsCollection) {
      const { models } = attachmentsCollection;
      if (Array.isArray(models)) mail.getRecords(ATTACHMENTS)?.add(models);
    }
    if (this.#form.isForward) this.#takeFiles(mail, source?.getRecords(ATTACHMENTS)?.models);
    for (const name of FROM_SOURCE) {
      const value = source?.get(name);
      if (value !== undefined) mail.set(name, value);
    }
  }

  /** The server would refuse the whole e-mail if the user may not attach files, or not see one of them. */
  #takeFiles(mail: TarvoBean, files: TarvoBean[] = []): void {
    const { showAttachButton } = this.#form;
    const taken = files.filter((file) => showAttachButton && app.acl.hasAccessToModel('view', file));
    mail.getRecords(ATTACHMENTS)?.add(taken.map(copyAttachment));
    if (taken.length < files.length) {
      const messages = `${app.lang.get('LBL_ATTACHMENTS', 'Emails')}: ${app.lang.get('ERR_NO_VIEW_ACCESS_ACTION')}`;
      app.alert.show('forward_files', { level: 'warning', messages, autoClose: false });
    }
  }

  /**
   * A reply goes to the sender, and a reply to all also to the recipients of copies. If the user sent the e-mail, the
   * reply goes to the same people as the e-mail itself. Everybody gets it once, and the user only if nobody else does.
   */
  #getAnsweredPeople(source?: TarvoBean): Attributes {
    const { isForward, isReplyAll } = this.#form;
    if (source?.module !== 'Emails' || isForward) return {};
    const isOwn = getPeople(source, 'from_collection').some(isUser);
    const copies = isReplyAll ? COPIES.slice(0, isOwn ? 2 : 1) : [];
    const lists: Record<string, Attributes[]> = {
      to_collection: getPeople(source, isOwn ? 'to_collection' : 'from_collection'),
      ...Object.fromEntries(copies.map((name) => [name, getPeople(source, name)])),
    };
    const everybody = Object.values(lists).flat();
    const others = everybody.filter((person) => !isUser(person));
    const chosen = uniqBy(others.length ? others : everybody, (person) => readAddress(person) || person);
    return mapValues(lists, (people) => intersection(people, chosen));
  }

  /** Takes over the subject and the text of the e-mail that is answered or forwarded. */
  quote(mail: TarvoBean, source: TarvoBean): void {
    const { isForward, html } = this.#form;
    if (!isForward) mail.set('reply_to_id', source.id);
    mail.set('name', `${isForward ? 'FW' : 'Re'}: ${source.get('name') ?? ''}`);
    const { date_sent, name: subject, description, description_html } = source.attributes;
    const date = formatMoment(date_sent);
    const [from, to] = [getPeople(source, 'from_collection'), getPeople(source, 'to_collection')];
    const quoted = description_html || toHtml(description);
    mail.set('description_html', appendQuote(html, { from, to, date, subject, html: quoted }));
  }

  /** Adds the case number to the subject, so that the server can assign the reply to the case. */
  nameAfterCase(mail: TarvoBean): void {
    const form = this.#form;
    const macro = app.metadata.getConfig().inboundEmailCaseSubjectMacro;
    const { parentModule, parentModelId, parentModel } = form.context.attributes;
    const given: unknown = parentModel ?? form.options.data?.parentModel;
    const id = given instanceof TarvoBean ? given.id : parentModelId;
    if (!macro || !id || parentModule !== 'Cases') return;
    const subject = mail.get('name');
    const owner = app.data.createBean('Cases', { id });
    const answer = owner.fetchAsync({ fields: ['case_number', 'name'], backgroundSync: true });
    // Sending waits for the number. If it can't be read, the e-mail goes out without it.
    ServerAnswers.of(mail).wait('case', answer, () => {
      const { case_number: number, name } = owner.attributes;
      // The user may have changed the subject meanwhile.
      if (form.disposed || !number || mail.get('name') !== subject) return;
      form.unsaved?.fillIn({ name: `${macro.replace('%1', String(number))} ${name}` });
    });
  }
}

function getPeople(source: TarvoBean, name: string): Attributes[] {
  return (
    source.getRecords(name)?.map(({ attributes }) => ({ ...attributes, _module: 'EmailParticipants' })) ?? []
  );
}

/** Recognizes the user by an address, too: an e-mail from another app may only have that. */
function isUser(person: Attributes): boolean {
  const { id, email } = app.user.attributes;
  const address = readAddress(person);
  const isOwnAddress = readAddresses(email).some((entry) => address && readAddress(entry) === address);
  return isOwnAddress || (Boolean(id) && person.parent_id === id);
}

function readAddress({ email_address }: Attributes): string {
  return String(email_address ?? '').toLowerCase();
}

function toAttributes(person: unknown): Attributes {
  return person instanceof TarvoBean ? { _module: person.module, ...person.attributes } : membersOf(person);
}
