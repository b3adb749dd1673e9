import { app } from '../framework/app';
import type { Bean } from '../framework/records/bean';
import { _normalizeUrl, isServerAddress } from '../framework/utils/urls';
import type { AddressRequest } from './address-request';
import { type CallOrigin, describeCallOrigin } from './call-origin';
import { type Choices, choose } from './choices';
import { chooseDocument, type OpenedDocument, prepareDocument } from './documents';
import { prepareTokens } from './download-file';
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
  /** The address of support when none is given. */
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

/** Nobody waits for these answers. */
const ignore = () => {};

/** Screens of the system settings, beside the app's own page in them. */
export const ExternalApplicationTypes = { APP_SETTINGS: 'AppSettings', CALLER_ID: 'CallerId' } as const;

/**
 * Has the device do something outside of the app: call, write, open, share. Members with an underscore do it without
 * a question before. What only a phone has fails in a browser, as it may on a phone.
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

  /** A text can hold several numbers. The call is noted with the record that it is made from. */
  async callPhone(numbers: Choices, { model, ...origin }: CallOrigin & { model?: Bean } = {}): Promise<void> {
    const question = { title: 'LBL_MOBILE_CHOOSE_PHONE', withValues: true };
    const number = await choose(getSplitPhoneNumbers(numbers), question);
    if (number) app.telephony.callPhone(number, { ...origin, ...(model && describeCallOrigin(model)) });
  }

  async sendSms(numbers: Choices, body = ''): Promise<void> {
    const number = await choose(numbers, { title: 'LBL_MOBILE_CHOOSE_PHONE', withValues: true });
    if (number !== undefined) this._showSmsComposer(number, body);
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

  /** Opens an address in the phone's browser, or in the app that its scheme belongs to. */
  async openUrl(addresses: Choices, { encode = false } = {}): Promise<void> {
    const url = await choose(addresses, { title: 'LBL_MOBILE_CHOOSE_URL' });
    if (url !== undefined) this._browseUrl(_normalizeUrl(url, encode));
  }

  /** Shows a place, or the way there, in an app that knows maps. */
  async openAddress(request: AddressRequest): Promise<void> {
    const area = await app.areas.loadForUser('navigationApps');
    await area?.openAddress(request);
  }

  /** The apps that can do that, the app's own map first. */
  async _getAvailableNavigators(): Promise<{ name: string }[]> {
    const { getAvailableApps } = await app.areas.load('navigationApps');
    return getAvailableApps();
  }

  /** Opens a page over the app. */
  openWebPage(url: string): void {
    this._browseWebPage(url);
  }

  /** Shows a document; of several the user chooses one. */
  async openDoc(documents: Record<string, OpenedDocument>[]): Promise<void> {
    const chosen = await chooseDocument(documents);
    const isDownload =
      chosen?.url && !chosen.fsEntry && app.tarvo.utils.isOnline() && isServerAddress(chosen.url);
    if (!chosen || (isDownload && !(await prepareTokens()))) return;
    const document = prepareDocument(chosen);
    if (document.openExternally && document.url) this._browseUrl(document.url);
    else this._browseDoc(document);
  }

  /** Opens an envelope that is being prepared in the app for signatures, or else as a web page. */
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

  getFileStorageRoot(): Promise<string> {
    return callNative('FileSystem', 'getRoot').catch(() => '');
  }

  /** Gives the file that the app was opened with, if there is one. */
  getImportedFileInfo(callback: (file?: ImportedFile) => void): void {
    callNative('FileViewerPlugin', 'getImportedFileInfo').then(callback, () => callback());
  }

  /** Deletes the file viewer's copy of a document, or every copy. */
  removeCachedDoc(documents: CachedDocument | CachedDocument[] = {}): void {
    for (const { filename } of [documents].flat()) {
      const deletion = filename
        ? callNative('FileViewerPlugin', 'deleteFile', { filename })
        : callNative('FileViewerPlugin', 'deleteAll');
      deletion.catch(ignore);
    }
  }

  scanBarcode(onSuccess: OnAnswer, onError: OnAnswer, options?: Record<string, unknown>): void {
    callNative('BarcodeScanner', 'scan', options).then(onSuccess, onError);
  }

  encodeBarcode(type: string, data: string, onSuccess: OnAnswer, onError: OnAnswer): void {
    callNative('BarcodeScanner', 'encode', `${type.toUpperCase()}_TYPE`, data).then(onSuccess, onError);
  }

  // Settings that a company gives to its phones

  startMobileDeviceManagement({ isMdmServiceEnabled = true } = {}): void {
    callNative('MDMPlugin', 'watchManagedConfig', isMdmServiceEnabled).catch(ignore);
  }

  getManagedConfig(callback: (config?: ManagedConfig) => void): void {
    callNative('MDMPlugin', 'getManagedConfig').then(callback, () => callback());
  }

  // The names of callers

  /** Whether the phone asks the app who is calling. */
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

  // What a phone and a browser do each in their own way

  /** Opens the app's own page in the system settings, or another one. */
  abstract openSystemSettings(options?: { application?: string }): void;
  abstract _share(data: ShareData): void;
  abstract _callPhone(number: string): void;
  abstract _showSmsComposer(number: string, body: string): void;
  abstract _showEmailComposer(recipients: string, subject: string, body: string, attachment?: string): void;
  /** Path of the file that can be attached to a mail. */
  abstract _getConsoleLogFilename(): Promise<string>;
  abstract _browseUrl(url: string): void;
  abstract _browseWebPage(url: string): void;
  abstract _browseDoc(document: OpenedDocument): void;
  abstract _copyToClipboard(text: string): Promise<void>;

  /** Whether the phone has an app for the scheme, or of that name. */
  _canOpenExternalApplication(schemeOrPackage: string): Promise<boolean> {
    return callNative('CanOpenApplication', 'checkURL', schemeOrPackage).then(Boolean, () => false);
  }

  _getNativeParam(name: NativeParameter, callback: (error: unknown, value?: unknown) => void): void {
    callNative('DeviceInfo', 'getNativeParam', name).then((value) => callback(null, value), callback);
  }
}
