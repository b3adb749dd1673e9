import { omit } from 'lodash-es';
import { app } from '../../framework/app';
import { getLinkNames } from '../../framework/records/link-names';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { recordsOf } from '../../framework/utils/members';
import { copyAttachment } from './fields/email-attachments/email-attachments-field';
import { ATTACHMENTS, RECIPIENTS } from './mail-content';

/** What the server has made of the former e-mail. */
const OF_SERVER = ['id', 'date_entered', 'date_modified', 'date_sent', 'from_collection'];

/**
 * Enters the content of a form in a new e-mail, because the server has sent the former one with another content. It gets
 * copies of the files that the former one has.
 */
export function enterAsNew(mail: TarvoBean, former: TarvoBean, sent: Attributes): void {
  mail.set(omit(former.attributes, OF_SERVER, RECIPIENTS, ATTACHMENTS));
  for (const name of RECIPIENTS) {
    const [link = ''] = getLinkNames(mail.getFieldDefinition(name)?.links);
    const people = former
      .getRecords(name)
      ?.map(({ attributes, module }) => ({ ...attributes, _module: module }));
    mail.getRecords(name)?.add(app.emailParticipants.convertToEmailParticipants(people ?? [], link));
  }
  const stored = recordsOf(sent[ATTACHMENTS]);
  const files = former.getRecords(ATTACHMENTS)?.map((file) => {
    const original = stored.find(({ id }) => id === (file.id ?? file.newId));
    return original ? copyAttachment(app.data.createBean('Notes', original)) : file;
  });
  mail.getRecords(ATTACHMENTS)?.add(files ?? []);
}
