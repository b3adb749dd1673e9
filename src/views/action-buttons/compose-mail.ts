import { logError } from '../../app/logger';
import { app } from '../../framework/app';
import { getRecordName } from '../../framework/records/record-names';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { listOf } from '../../framework/utils/members';
import { checkSent } from '../../offline/check-sent';
import { openForm } from '../actions/dynamic-forms';
import { shouldUseKorvelEmailClient } from '../actions/email-participants';
import type { ActionHandler } from './action-buttons';
import { ActionFailure, demandAccess, demandDone } from './action-failure';
import { canStart } from './create-record';
import { askForButtons, isTrue } from './formulas';

/** Opens an e-mail that the server has prepared for the record. */
export const composeMail: ActionHandler = async ({ id, emailToFormula, zulo }, { model, isOnShow }) => {
  demandAccess(canStart('Emails'));
  demandDone(await checkSent([model]));
  const answer = await askForButtons(isTrue(zulo) ? 'evaluateBPMEmailTemplate' : 'evaluateEmailTemplate', {
    emailToData: { formulaElement: emailToFormula, validFormula: true, validationMessage: '' },
    emailToField: true,
    targetRecordId: model.id,
    targetTemplateId: id,
    targetRecordModule: model.module,
  }).catch((error) => {
    logError(error);
    throw new ActionFailure(app.lang.get('LBL_ACTION_COMPOSE_FAILED_DATA_FETCH'));
  });
  // The user has gone on to another screen, without the e-mail.
  demandDone(isOnShow());
  const recipients = listOf(answer.emailTo);
  const [subject, body, description] = [answer.subject, answer.body, answer.description].map(toText);
  if (!shouldUseKorvelEmailClient()) {
    const addresses = recipients.map(({ email_address }) => toText(email_address));
    // Only a phone's mail app accepts formatted text.
    app.deviceServices.sendEmail(addresses, { subject, body: app.isNative ? body : description || body });
    return;
  }
  const mail = app.data.createBean('Emails', {
    name: subject,
    description,
    description_html: body,
    // The server notes which template the mail is made from.
    mustLinkRecord: true,
    emailTemplateId: id,
  });
  await openForm(
    'Emails',
    { create: true, model: mail, sourceModel: describeParent(model) },
    {
      data: {
        recipients: {
          to_collection: recipients.map(({ email_address_id, email_address }) => ({
            _module: 'EmailAddresses',
            id: email_address_id,
            email_address,
          })),
        },
      },
    },
  );
};

const toText = (value: unknown): string => String(value ?? '');

/** The e-mail belongs to the record itself, not to the record's parent. */
function describeParent(record: TarvoBean): TarvoBean {
  const { id, module } = record;
  const values = { id, parent_id: id, parent_type: module, parent_name: getRecordName(record) };
  return app.data.createBean(module, values);
}
