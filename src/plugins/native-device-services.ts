import { app } from '../framework/app';
import { DeviceServices, ExternalApplicationTypes } from './device-services';
import type { OpenedDocument } from './documents';
import { viewDocument } from './file-viewer';
import { callNative } from './native-bridge';
import type { ShareData } from './share-data';

/** The browser over the app, with buttons to return to the app and to open the phone's own browser. */
const PAGE_OPTIONS = {
  showBtnSafari: true,
  showBtnRefresh: false,
  showBtnBack: true,
  showBtnForward: true,
  showAddressLabel: true,
  noCache: false,
};

/** These answers aren't used. The phone itself reports errors outside of the app. */
const ignore = () => {};

/** Uses the phone's plugins for functions outside of the app. */
export class NativeDeviceServices extends DeviceServices {
  override openSystemSettings({ application }: { application?: string } = {}): void {
    if (!application) callNative('CanOpenApplication', 'openApp', 'AppSettings').catch(ignore);
    else if (application === ExternalApplicationTypes.CALLER_ID) this.openCallerIdSettings();
  }

  override _share({ url, body, subject, shareLabel }: ShareData): void {
    callNative('ShareSheet', 'showShareSheet', { url, body, subject, shareLabel }).catch(ignore);
  }

  override _callPhone(number: string): void {
    callNative('PhoneDialer', 'call', number).catch(ignore);
  }

  override _showSmsComposer(number: string, body: string): void {
    const message = { ...(number && { toRecipients: number }), ...(body && { body }) };
    callNative('SMSComposer', 'showSMSComposer', message).catch(ignore);
  }

  override _showEmailComposer(recipients: string, subject: string, body: string, attachment?: string): void {
    callNative(
      'EmailComposer',
      'show',
      subject,
      body,
      recipients,
      '',
      '',
      true,
      attachment || undefined,
    ).catch(ignore);
  }

  override _getConsoleLogFilename(): Promise<string> {
    return callNative(app.platform.ios ? 'Console' : 'Logger', 'getLogFilename').catch(() => '');
  }

  override _browseUrl(url: string): void {
    callNative('BrowseURL', 'browse', url).catch(ignore);
  }

  override _browseWebPage(url: string): void {
    callNative('InAppBrowser', 'showWebPage', url, PAGE_OPTIONS).catch(ignore);
  }

  override _browseDoc(document: OpenedDocument): void {
    viewDocument(document);
  }

  /** The phone doesn't report whether the text was copied. */
  override async _copyToClipboard(text: string): Promise<void> {
    callNative('Clipboard', 'copy', text).catch(ignore);
  }
}
