import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { downloadFile } from '../../plugins/download-file';
import type { ActionView } from '../../ui/record-actions/record-action';
import { changeEnvelope } from './change-envelope';
import { buildAddress } from './docusign';
import { signDocuments } from './sign-documents';
import { notify } from './signature-texts';

/** The actions on the screen of an envelope, by name. */
export const envelopeActions = {
  'resend-envelope': changeOnServer('resendEnvelope', 'LBL_ENVELOPE_SENT'),
  'fetch-envelope': changeOnServer('updateEnvelope', 'LBL_DRAFT_CHANGED_SUCCESS'),
  'fetch-completed': changeOnServer('getCompletedDocument', 'LBL_DOCUMENT_ADDED', 'Documents'),

  async 'delete-envelope'(_card: ActionView, envelope: TarvoBean): Promise<void> {
    const question = app.lang.get('LBL_MOBILE_DELETE_CONFIRM', envelope.module);
    const title = String(envelope.get('name') ?? '');
    const action = app.lang.get('LBL_DELETE_BUTTON');
    if (!(await app.dialogs.showConfirm(question, { title, action, isDestructive: true }))) return;
    envelope.destroy({ wait: true });
  },
};

/** `created` is the module in which the action creates a record. */
function changeOnServer(endpoint: string, success: string, created?: string) {
  return async (card: ActionView, { id }: TarvoBean): Promise<void> => {
    if (await changeEnvelope(endpoint, { id }, { success, created }))
      await card.loadData?.({ forceFetch: true });
  };
}

/** Sends a document of a record for signing. */
export async function signDocument(document: TarvoBean): Promise<void> {
  const { module: parentModule, id: parentId } = document.link?.bean ?? {};
  if (!parentModule) return;
  if (!document.get('filename')) {
    notify('LBL_DOCUSING_NO_ATTACHMENT', 'warning');
    return;
  }
  app.analyticsPendo.trackEvent('docusign_signDocuments');
  await signDocuments({ parentModule, parentId, documents: [String(document.id)] });
}

/** Saves the documents of an envelope on the device. */
export async function downloadEnvelope({ id: korvelEnvelopeId }: TarvoBean): Promise<void> {
  const answer = await changeEnvelope('downloadDocument', { korvelEnvelopeId });
  if (!answer) return;
  const { fileUid } = answer;
  await downloadFile(() => {
    const download_token = app.api.getDownloadToken();
    return buildAddress('downloadDocument', { korvelEnvelopeId, fileUid, download_token, platform: false });
  });
}
