/*
 * Hands requests to the browser: phone, message and mail addresses go to `location.assign`, and
 * web pages open in a new tab. Sharing offers mail or text message and ends in the same two
 * composer methods with an empty recipient, so the user picks one there. What a page can't do gets
 * an alert, an empty answer or no action.
 */
import { app } from '../framework/app';
import { DeviceServices } from './device-services';
import { openInBrowser } from './document-download';
import type { OpenedDocument } from './documents';
import { buildCallAddress, buildMailAddress, buildSmsAddress } from './message-addresses';
import type { ShareData } from './share-data';

/** Implements the functions that a web page can offer outside of itself. */
export class WebDeviceServices extends DeviceServices {
  override openSystemSettings(): void {
    app.dialogs.showAlert('Open settings is not available in web application');
  }

  override async isCallerIdEnabled(): Promise<boolean> {
    return app.config.callerId.isWebPartEnabled;
  }

  override async refreshCallerIdData(): Promise<void> {}

  override async sendToDocuSign(url: string): Promise<void> {
    this._browseUrl(url);
  }

  override _share({ url, subject = '', body }: ShareData): void {
    // A missing part leaves no blank lines: with only a url, the text is the url itself.
    const text = [body, url].filter(Boolean).join('\r\n\r\n');
    const ways = [
      { label: 'LBL_EMAIL_BUTTON', open: () => this._showEmailComposer('', subject, text) },
      { label: 'LBL_SMS_BUTTON', open: () => this._showSmsComposer('', text) },
    ];
    app.dialogs.showActionSheet(
      ways.map(({ label }) => app.lang.get(label)),
      {
        title: app.lang.get('LBL_RECORD_SHARE_BUTTON'),
        // The index counts from 0 in the order of `ways`; an index outside it opens nothing.
        onSelectCb: (index) => ways[index]?.open(),
      },
    );
  }

  override _callPhone(number: string): void {
    location.assign(buildCallAddress(number));
  }

  override _showSmsComposer(number: string, body: string): void {
    location.assign(buildSmsAddress(number, body, app.platform.ios));
  }

  override _showEmailComposer(recipients: string, subject: string, body: string): void {
    location.assign(buildMailAddress(recipients, subject, body));
  }

  /** A browser's console has no log file. */
  override async _getConsoleLogFilename(): Promise<string> {
    return '';
  }

  override _browseUrl(url: string): void {
    // `noopener` keeps the new page from reaching this one through `window.opener`.
    window.open(url, '_blank', 'noopener');
  }

  override _browseWebPage(url: string): void {
    this._browseUrl(url);
  }

  override _browseDoc(document: OpenedDocument): void {
    openInBrowser(document);
  }

  override _copyToClipboard(text: string): Promise<void> {
    // Rejects if the browser refuses access to the clipboard.
    return navigator.clipboard.writeText(text);
  }
}
