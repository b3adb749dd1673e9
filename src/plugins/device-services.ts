import { app } from '../framework/app';
import type { Bean } from '../framework/records/bean';
import { dropDirectionMarks } from '../framework/utils/text';
import { _normalizeUrl, isServerAddress } from '../framework/utils/urls';
import type { AddressRequest } from './address-request';
import { type CallOrigin, describeCallOrigin } from './call-origin';
import { type Choices, choose } from './choices';
import { chooseDocument, findLargeFile, type OpenedDocument, prepareDocument } from './documents';
import { downloadFile, prepareTokens, showDownload } from './download-file';
import { findEnvelope } from './envelope-app';
import { callNative } from './native-bridge';
import type { ImportedFile, ManagedConfig, NativeParameter } from './native-calls';
import { getSplitPhoneNumbers } from './phone-numbers';
import { buildShareData, type ShareData } from './share-data';

declare module '../framework/app' {
  interface Services {
    deviceServices: DeviceServices;
  }
}

export interface Mail {
  /** Defaults to the support address. */
  email?: string;
  subject?: string;
  body?: string;
}

export interface LocalNotification {
  title?: string;
  body?: string;
  data?: unknown;
  id?: string;
  /** Milliseconds. */
  delay?: number;
}

export interface CachedDocument {
  filename?: string;
}

type OnAnswer = (answer: unknown) => void;

/** These answers aren't used. */
const ignore = () => {};

/** Screens of the system settings, apart from the app's own one. */
export const ExternalApplicationTypes = { APP_SETTINGS: 'AppSettings', CALLER_ID: 'CallerId' } as const;

/**
 * Uses device functions outside of the app: calls, messages, other apps, sharing. Methods with an underscore don't ask
 * the user first. Functions that only phones have fail in a browser, as they may on a phone.
 */
export abstract class DeviceServices {
  readonly ExternalApplicationTypes = ExternalApplicationTypes;

  // Sharing

  shareRecord(record: Bean): void {
    this._share(buildShareData(record));
  }

  shareUrl(url: string, data: ShareData = {}): void {
    this._share({ ...data, url, shareLabel: app.lang.get('LBL_RECORD_SHARE_BUTTON') });
  }

  async copyToClipboard(text: string): Promise<void> {
    const isCopied = await this._copyToClipboard(text).then(
      () => true,
      () => false,
    );
    const messages = app.lang.get('LBL_MOBILE_COPIED_TO_CLIPBOARD');
    if (isCopied) app.alert.show('copied', { level: 'info', messages, autoClose: true });
  }

  // Calls and messages

  /** If there are several numbers, the user chooses one. The call is logged with the record that it was made from. */
  async callPhone(numbers: Choices, { model, ...origin }: CallOrigin & { model?: Bean } = {}): Promise<void> {
    const question = { title: 'LBL_MOBILE_CHOOSE_PHONE', withValues: true };
    const number = await choose(getSplitPhoneNumbers(numbers), question);
    if (number)
      app.telephony.callPhone(dropDirectionMarks(number), {
        ...origin,
        ...(model && describeCallOrigin(model)),
      });
  }

  async sendSms(numbers: Choices, body = ''): Promise<void> {
    const number = await choose(numbers, { title: 'LBL_MOBILE_CHOOSE_PHONE', withValues: true });
    if (number !== undefined) this._showSmsComposer(dropDirectionMarks(number), body);
  }

  sendEmail(recipients: string[], { subject = '', body = '' }: Omit<Mail, 'email'> = {}): void {
    this._showEmailComposer(recipients.join(','), subject, body);
  }

  /** Opens a mail with the app's log attached. */
  async sendConsoleLog({ email = app.config.about.supportEmail, subject = '', body = '' }: Mail = {}) {
    this._showEmailComposer(email, subject, body, await this._getConsoleLogFilename());
  }

  sendLocalNotification(notification: LocalNotification = {}): void {
    app.pushNotifications.showLocalNotification({ title: app.config.brandName, ...notification });
  }

  // Addresses

  /** Opens an address in the phone's browser, or in the app that handles its scheme. */
  async openUrl(addresses: Choices, { encode = false } = {}): Promise<void> {
    const url = await choose(addresses, { title: 'LBL_MOBILE_CHOOSE_URL' });
    if (url !== undefined) this._browseUrl(_normalizeUrl(url, encode));
  }

  /** Shows a place or a route in a map app. */
  async openAddress(request: AddressRequest): Promise<void> {
    const area = await app.areas.loadForUser('navigationApps');
    await area?.openAddress(request);
  }

  /** The apps that can show maps, the app's own map first. */
  async _getAvailableNavigators(): Promise<{ name: string }[]> {
    const { getAvailableApps } = await app.areas.load('navigationApps');
    return getAvailableApps();
  }

  /** Shows a document. If there are several, the user chooses one. */
  async openDoc(documents: Record<string, OpenedDocument>[]): Promise<void> {
    const chosen = await chooseDocument(documents);
    const largeFile = chosen && findLargeFile(chosen);
    if (largeFile) {
      const isPossible = app.tarvo.utils.checkConnection('multi_attach');
      if (isPossible) await showDownload(chosen.filename, () => downloadFile(largeFile));
      return;
    }
    const isDownload =
      chosen?.url && !chosen.fsEntry && app.tarvo.utils.isOnline() && isServerAddress(chosen.url);
    if (!chosen || (isDownload && !(await prepareTokens()))) return;
    const document = prepareDocument(chosen);
    if (document.openExternally && document.url) this._browseUrl(document.url);
    else this._browseDoc(document);
  }

  /** Opens a draft envelope in the app for signatures if it is installed, otherwise as a web page. */
  async sendToDocuSign(url: string): Promise<void> {
    const envelope = findEnvelope(url, app.platform.ios ? 'ios' : 'android');
    if (!envelope) {
      app.logger.error('Incorrect docusign url provided. Cannot extract envelope id value.');
      return;
    }
    if (await this._canOpenExternalApplication(envelope.test)) {
      this._browseUrl(envelope.link);
      return;
    }
    this._browseUrl(url);
    const messages = app.lang.get('LBL_DOCUSIGN_MISSING_APP', 'DocuSignEnvelopes');
    app.alert.show('docusign_error', { level: 'warning', messages, autoClose: true });
  }

  // The device

  /** Milliseconds, or a pattern of them. */
  vibrate(pattern: VibratePattern): void {
    navigator.vibrate?.(pattern);
  }

  /** Passes the file that the app was opened with, if there is one. */
  getImportedFileInfo(callback: (file?: ImportedFile) => void): void {
    callNative('FileViewerPlugin', 'getImportedFileInfo').then(callback, () => callback());
  }

  /** Deletes the file viewer's copy of the given documents, or all copies. */
  removeCachedDoc(documents: CachedDocument | CachedDocument[] = {}): void {
    for (const { filename } of [documents].flat()) {
      const deletion = filename
        ? callNative('FileViewerPlugin', 'deleteFile', { filename })
        : callNative('FileViewerPlugin', 'deleteAll');
      deletion.catch(ignore);
    }
  }

  // Managed settings

  startMobileDeviceManagement({ isMdmServiceEnabled = true } = {}): void {
    callNative('MDMPlugin', 'watchManagedConfig', isMdmServiceEnabled).catch(ignore);
  }

  // Caller names

  /** Whether the phone shows the names of callers from the app. */
  async isCallerIdEnabled(): Promise<boolean> {
    if (!app.config.callerId.isWebPartEnabled) return false;
    return callNative('CallerId', 'isAvailable').then(Boolean, () => false);
  }

  refreshCallerIdData(params: { command?: 'sync' | 'patch' | 'wipe' } = {}): Promise<void> {
    return callNative('CallerId', 'reloadExtension', params);
  }

  openCallerIdSettings(): Promise<void> {
    return callNative('CallerId', 'openSettings').catch(ignore);
  }

  requestCallerIdPermissions(): Promise<void> {
    return callNative('CallerId', 'requestPermissions').catch(ignore);
  }

  setDbEncryption(isEncrypted: boolean, callback: OnAnswer): void {
    callNative('CallerId', 'setDbEncryption', isEncrypted).then(callback, () => callback(false));
  }

  // Functions that differ between phones and browsers

  /** Opens the app's own page in the system settings, or the given one. */
  abstract openSystemSettings(options?: { application?: string }): void;
  abstract _share(data: ShareData): void;
  abstract _callPhone(number: string): void;
  abstract _showSmsComposer(number: string, body: string): void;
  abstract _showEmailComposer(recipients: string, subject: string, body: string, attachment?: string): void;
  /** The path of the log file to attach to a mail. */
  abstract _getConsoleLogFilename(): Promise<string>;
  abstract _browseUrl(url: string): void;
  abstract _browseWebPage(url: string): void;
  abstract _browseDoc(document: OpenedDocument): void;
  abstract _copyToClipboard(text: string): Promise<void>;

  /** Whether the phone has an app for the scheme, or with that package name. */
  _canOpenExternalApplication(schemeOrPackage: string): Promise<boolean> {
    return callNative('CanOpenApplication', 'checkURL', schemeOrPackage).then(Boolean, () => false);
  }

  _getNativeParam(name: NativeParameter, callback: (error: unknown, value?: unknown) => void): void {
    callNative('DeviceInfo', 'getNativeParam', name).then((value) => callback(null, value), callback);
  }

  // For extensions

  /** Opens a page over the app. */
  openWebPage(url: string): void {
    this._browseWebPage(url);
  }

  getFileStorageRoot(): Promise<string> {
    return callNative('FileSystem', 'getRoot').catch(() => '');
  }

  scanBarcode(onSuccess: OnAnswer, onError: OnAnswer, options?: Record<string, unknown>): void {
    callNative('BarcodeScanner', 'scan', options).then(onSuccess, onError);
  }

  encodeBarcode(type: string, data: string, onSuccess: OnAnswer, onError: OnAnswer): void {
    callNative('BarcodeScanner', 'encode', `${type.toUpperCase()}_TYPE`, data).then(onSuccess, onError);
  }

  getManagedConfig(callback: (config?: ManagedConfig) => void): void {
    callNative('MDMPlugin', 'getManagedConfig').then(callback, () => callback());
  }
}
