import { explainFailure } from '../../app/errors/take-failure-text';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { checkFilesSent } from '../../offline/check-sent';
import { coverWhile } from '../../ui/areas/load-patiently';
import { letServerCreate } from '../../views/actions/let-server-create';
import { changeEnvelope, type EnvelopeAnswer, readEnvelopeAnswer } from './change-envelope';
import { chooseRecipients } from './choose-recipients';
import { buildAddress } from './docusign';
import { getEnvelopeStatuses } from './envelope-statuses';
import { getText, notify } from './signature-texts';

export interface SigningOrder {
  /** The module of the record that the documents belong to, or "Home" if there is no record. */
  parentModule: string;
  parentId?: string;
  /** The ids of the documents to sign. */
  documents?: string[];
  /** An existing envelope to continue, instead of a new one. */
  draftEnvelopeId?: string;
}

/** Matches the server's message for a draft that was sent or deleted at the service in the meantime. */
const IS_CHANGED = /envelope status in docusign is now/i;

/** Puts documents into an envelope and opens the service, where the user continues. Returns true if this succeeded. */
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
  if (!(await checkFilesSent(documents))) return false;
  if (!(await coverWhile(app.docuSign.isConnected()))) {
    notify('LBL_PLEASE_LOG_IN', 'warning');
    return false;
  }
  const { recipientSelection } = await coverWhile(app.docuSign.readSettings());
  const hasChoice = recipientSelection === 'show' && parentModule !== 'Home';
  const recipients = hasChoice ? await chooseRecipients(parentModule, parentId) : undefined;
  if (hasChoice && !recipients) return false;
  // The service uses the token when it sends the user back.
  const token = app.api.getOAuthToken();
  const returnUrlParams = { parentRecord: parentModule, parentId, draftEnvelopeId, token };
  const data = { returnUrlParams, draftEnvelopeId, documents, recipients };
  const send = async () =>
    readEnvelopeAnswer(await coverWhile(app.api.callAsync('create', buildAddress('send'), data)));
  const name = `envelope ${parentId} ${documents.join()}`;
  const answer = await (draftEnvelopeId
    ? send()
    : letServerCreate({ place: getText('LBL_DRAFTS'), name, send }));
  if (!answer) return false;
  const { hasFailed, message, envelopeStatus, url } = answer;
  if (!hasFailed && envelopeStatus !== 'deleted') {
    // The user continues on this page.
    await app.deviceServices.sendToDocuSign(String(url ?? ''));
    return true;
  }
  if (IS_CHANGED.test(message)) await takeOverChange(answer);
  else if (message && message.toLowerCase() !== 'cancel') notify(message);
  return false;
}

/** The draft has changed at the service. Asks the user whether to update its record as well. */
async function takeOverChange({ envelopeId, envelopeStatus }: EnvelopeAnswer): Promise<void> {
  if (envelopeStatus === 'deleted') {
    const action = app.lang.get('LBL_DELETE');
    const question = getText('LBL_DRAFT_DELETED_CONFIRMATION');
    if (!(await app.dialogs.showConfirm(question, { action, isDestructive: true }))) return;
    const texts = { success: 'LBL_DRAFT_DELETE_SUCCESS', failure: 'LBL_DRAFT_DELETE_ERROR' };
    await changeEnvelope('removeEnvelope', { envelopeId }, texts);
  } else {
    const action = app.lang.get('LBL_UPDATE');
    // The service can have statuses that the app doesn't know.
    const known = getEnvelopeStatuses().find(({ status }) => status === envelopeStatus);
    const question = getText('LBL_DRAFT_CHANGED_CONFIRM', {
      status: known?.text ?? String(envelopeStatus ?? ''),
    });
    if (!(await app.dialogs.showConfirm(question, { action }))) return;
    const texts = { success: 'LBL_DRAFT_CHANGED_SUCCESS', failure: 'LBL_DRAFT_CHANGED_ERROR' };
    await changeEnvelope('updateEnvelope', { envelopeId }, texts);
  }
}
