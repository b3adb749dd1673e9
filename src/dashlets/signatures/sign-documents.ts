import { explainFailure } from '../../app/errors/take-failure-text';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { coverWhile } from '../../ui/areas/load-patiently';
import { changeEnvelope, type EnvelopeAnswer, readEnvelopeAnswer } from './change-envelope';
import { chooseRecipients } from './choose-recipients';
import { buildAddress } from './docusign';
import { getEnvelopeStatuses } from './envelope-statuses';
import { getText, notify } from './signature-texts';

export interface SigningOrder {
  /** The record that the documents are about; "Home" for none. */
  parentModule: string;
  parentId?: string;
  /** Ids of the documents to sign. */
  documents?: string[];
  /** An envelope to go on with, in place of a new one. */
  draftEnvelopeId?: string;
}

/** So the server says that a draft was sent or deleted at the service meanwhile. */
const IS_CHANGED = /envelope status in docusign is now/i;

/** Puts documents into an envelope and lets the user go on at the service. True when it has come to that. */
export async function signDocuments(order: SigningOrder): Promise<boolean> {
  try {
    return await sign(order);
  } catch (error) {
    if (!(error instanceof HttpError)) throw error;
    notify(explainFailure(error) || 'LBL_FAILED');
    return false;
  }
}

async function sign(order: SigningOrder): Promise<boolean> {
  const { parentModule, parentId, documents = [], draftEnvelopeId } = order;
  if (!(await coverWhile(app.docuSign.isConnected()))) {
    notify('LBL_PLEASE_LOG_IN', 'warning');
    return false;
  }
  const { recipientSelection } = await coverWhile(app.docuSign.readSettings());
  const hasChoice = recipientSelection === 'show' && parentModule !== 'Home';
  const recipients = hasChoice ? await chooseRecipients(parentModule, parentId) : undefined;
  if (hasChoice && !recipients) return false;
  // The service sends the user back with the token.
  const token = app.api.getOAuthToken();
  const returnUrlParams = { parentRecord: parentModule, parentId, draftEnvelopeId, token };
  const data = { returnUrlParams, draftEnvelopeId, documents, recipients };
  const sending = app.api.callAsync('create', buildAddress('send'), data);
  const answer = readEnvelopeAnswer(await coverWhile(sending));
  const { hasFailed, message, envelopeStatus, url } = answer;
  if (!hasFailed && envelopeStatus !== 'deleted') {
    // Where the user goes on.
    await app.deviceServices.sendToDocuSign(String(url ?? ''));
    return true;
  }
  if (IS_CHANGED.test(message)) await takeOverChange(answer);
  else if (message && message.toLowerCase() !== 'cancel') notify(message);
  return false;
}

/** A draft is no longer what it was. The user decides whether the record of it follows. */
async function takeOverChange({ envelopeId, envelopeStatus }: EnvelopeAnswer): Promise<void> {
  if (envelopeStatus === 'deleted') {
    const action = app.lang.get('LBL_DELETE');
    const question = getText('LBL_DRAFT_DELETED_CONFIRMATION');
    if (!(await app.dialogs.showConfirm(question, { action, isDestructive: true }))) return;
    const texts = { success: 'LBL_DRAFT_DELETE_SUCCESS', failure: 'LBL_DRAFT_DELETE_ERROR' };
    await changeEnvelope('removeEnvelope', { envelopeId }, texts);
  } else {
    const action = app.lang.get('LBL_UPDATE');
    // The service may know more of them.
    const known = getEnvelopeStatuses().find(({ status }) => status === envelopeStatus);
    const question = getText('LBL_DRAFT_CHANGED_CONFIRM', {
      status: known?.text ?? String(envelopeStatus ?? ''),
    });
    if (!(await app.dialogs.showConfirm(question, { action }))) return;
    const texts = { success: 'LBL_DRAFT_CHANGED_SUCCESS', failure: 'LBL_DRAFT_CHANGED_ERROR' };
    await changeEnvelope('updateEnvelope', { envelopeId }, texts);
  }
}
