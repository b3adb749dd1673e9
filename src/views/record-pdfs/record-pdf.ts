import { debounce } from 'lodash-es';
import { logError } from '../../app/logger';
import { awaitHere } from '../../app/screens/await-here';
import { nameInSentence } from '../../app/utils/names-in-sentences';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { checkSent } from '../../offline/check-sent';
import { downloadFile, fetchFile, prepareTokens, saveFile } from '../../plugins/download-file';
import { hasNativeBridge } from '../../plugins/native-bridge';
import { getMailChoices } from '../actions/email-participants';

const COVER = 'email-pdf-overlay';
const BILLED = 'billing_account_id';
/**
 * How long to wait while nothing arrives, in milliseconds. The server needs a while to create a PDF, and a slow network
 * to load it.
 */
const LONGEST_WAIT = 60_000;

/** Downloads a record as a PDF that the server creates from a template. */
export async function downloadPdf(record: TarvoBean, templateId: string): Promise<void> {
  if (!(await checkSent([record]))) return;
  const getUrl = () => getAddress(record, templateId);
  if (hasNativeBridge()) {
    await downloadFile(getUrl, reportFailure);
    return;
  }
  const file = await fetchPdf(getUrl);
  if (file) saveFile(file);
}

/** Opens an email to the company that the record bills, with the record's PDF attached. */
export async function mailPdf(record: TarvoBean, templateId: string): Promise<void> {
  if (!(await awaitHere(checkSent([record])))) return;
  app.overlayManager.show(COVER);
  app.alert.show(COVER, { level: 'load', messages: app.lang.get('LBL_LOADING'), closeable: false });
  const loading = [readBilledAccount(record), fetchPdf(() => getAddress(record, templateId))] as const;
  const [recipients = [], blob] = (await awaitHere(Promise.all(loading))) ?? [];
  app.alert.dismiss(COVER);
  app.overlayManager.hide(COVER);
  if (!blob) return;
  const attachment = { isImage: false, _link: 'attachments', name: blob.name, blob };
  app.emailParticipants.sendEmailAction(record, {
    recipients: { to_collection: recipients },
    attachmentsCollection: app.data.createBeanCollection('Notes', [attachment]),
  });
}

async function readBilledAccount(record: TarvoBean): Promise<Attributes[]> {
  const params = { skipOfflineRead: true };
  let whole = record;
  if (!record.has(BILLED)) {
    // The record is still loading, or a list has loaded only some of its fields.
    whole = app.data.createBean(record.module, { id: record.id });
    await whole.fetchAsync({ fields: [BILLED], params });
  }
  const id = whole.get(BILLED);
  if (!id) return [];
  const account = app.data.createBean('Accounts', { id: String(id) });
  await account.fetchAsync({ fields: ['email', 'name'], backgroundSync: true, params });
  if (getMailChoices(account.attributes).length) return [{ _module: 'Accounts', ...account.attributes }];
  const messages = app.lang.get('LBL_MOBILE_PDF_NO_ADDRESS', undefined, { name: nameInSentence(account) });
  app.alert.show('pdf_recipient', { level: 'warning', messages, autoClose: false });
  return [];
}

function getAddress({ module, id }: TarvoBean, templateId: string): string {
  const url = app.api.buildURL('PdfManager', 'generate', null, {
    module,
    record: id,
    pdf_template_id: templateId,
    korvelpdf: 'pdfmanager',
    download_token: app.api.getDownloadToken(),
  });
  // On an iPhone, requests go through a different path to the server than downloads.
  const { siteUrl } = app.config;
  return app.platform.ios && siteUrl ? url.slice(Math.max(url.indexOf(siteUrl), 0)) : url;
}

/** Returns nothing when the server has no PDF for the user. The user sees the error. */
async function fetchPdf(getUrl: () => string): Promise<File | undefined> {
  if (!(await prepareTokens())) return undefined;
  const waiting = new AbortController();
  const onData = debounce(() => waiting.abort(), LONGEST_WAIT);
  onData();
  try {
    return await fetchFile(getUrl(), 'download.pdf', { signal: waiting.signal, onData });
  } catch (error) {
    reportFailure(error);
    return undefined;
  } finally {
    onData.cancel();
  }
}

function reportFailure(error: unknown): void {
  logError(error);
  const messages = app.lang.get('ERR_MOBILE_FILE_DOWNLOAD_FAILED');
  app.alert.show('download_doc', { level: 'warning', messages, autoClose: true, closeable: true });
}
