import { completeAddress } from '../../app/config/browser-config';
import { getProductVersion, getServerVersion } from '../../app/version-info';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { ViewField } from '../../framework/metadata/metadata-types';
import { StaticView } from '../../ui/static-view';
import type { TarvoViewOptions } from '../../ui/tarvo-view';

/** Number of swipes over the support entry that reveal the hidden address. */
const SWIPES_TO_REVEAL = 3;

declare module '../../ui/component-registry' {
  interface ViewTypes {
    about: typeof AboutView;
  }
}

/** Shows the versions of the app and the server, and how to contact support. */
export class AboutView extends StaticView {
  override _stringType = 'about';
  override className = 'view__about';
  #swipes = 0;

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .server_url a': openServer,
      'click .support_email': writeToSupport,
      'swipeRight .support_website': this.onSupportSwiped,
      ...own,
    });
  }

  override initialize(options: TarvoViewOptions): void {
    super.initialize(options);
    const { about, sdkVersion } = app.config;
    this.model?.set({
      app_version: getProductVersion(),
      sdk_version: sdkVersion,
      server_version: getServerVersion(),
      // Leave out the parts that all server addresses share, so that the server is easy to recognize.
      server_url: getServerAddress().replace(/https?:\/\/|\/rest\/v10\//, ''),
      support_email: about.supportEmail,
      support_website: about.support,
      release_note: about.releaseNotes,
      user_guide: about.userGuide,
    });
  }

  override getDisplayFields(): ViewField[] {
    const { showSdkVersion, support } = app.config.about;
    const hidden = [!showSdkVersion && 'sdk_version', !support && 'support_website'];
    return super.getDisplayFields().filter(({ name = '' }) => !hidden.includes(name));
  }

  override onAfterRender(): void {
    super.onAfterRender();
    if (!this.#isSupportEmailVisible()) this.getField('support_email')?.hide();
  }

  #isSupportEmailVisible(): boolean {
    const { supportEmailVisible } = app.config.about;
    const isRevealed = supportEmailVisible === 'concealed' && this.#swipes >= SWIPES_TO_REVEAL;
    return supportEmailVisible === 'visible' || isRevealed;
  }

  onSupportSwiped(): void {
    this.#swipes += 1;
    if (this.#isSupportEmailVisible()) this.getField('support_email')?.show();
  }

  /** For the template. Replaces "{{current}}" in the configured text with the current year. */
  get copyrightText(): string {
    return app.config.about.copyrightText.replaceAll('{{current}}', String(new Date().getFullYear()));
  }
}

/** The address of the current server. Before sign-in, the server selected on the login screen. */
function getServerAddress(): string {
  const isSignedIn = app.api.isAuthenticated();
  const settings = isSignedIn ? app.loginManager.getSetting() : app.loginManager.getTempSetting();
  const { loginUrl, siteUrl = '' } = settings;
  if (!app.isNative) return completeAddress(siteUrl);
  const { showLoginUrl, defaultServerUrl } = app.config.loginSettings;
  return loginUrl || (showLoginUrl ? '' : defaultServerUrl || siteUrl);
}

function openServer(event: JQuery.ClickEvent): void {
  event.preventDefault();
  app.deviceServices.openUrl(getServerAddress());
}

/** Opens an e-mail to support with the log and the id that identifies the phone's requests. */
function writeToSupport(event: JQuery.ClickEvent): void {
  event.preventDefault();
  app.deviceServices.sendConsoleLog({
    email: app.config.about.supportEmail,
    subject: `${app.config.productName} support request`,
    body: app.isNative ? `\n\n\nrequest ID: ${app.clientInfo.device.uuid}` : '',
  });
}
