import { answerSetupScreen } from '../../app/start-up/setup-screen';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { StaticView } from '../../ui/static-view';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'caller-id-setup': typeof CallerIdSetupView;
  }
}

/** Asks new users whether the phone may use the app to identify callers. */
export class CallerIdSetupView extends StaticView {
  override _stringType = 'caller-id-setup';
  override template = 'caller-id-setup';
  override className = 'setup-step';
  override _bodyScroll = true;

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .btn-download': this._onEnableClick,
      'click .btn-cancel': this._onSkipClick,
      ...own,
    });
  }

  /** A server's text can contain line breaks as markup. */
  get setupHintLabel(): string {
    const system = app.platform.ios ? 'IOS' : 'ANDROID';
    return app.lang.get(`LBL_CALLER_ID_SETUP_HINT_${system}`).replaceAll(/<br\s*\/?>/gi, '\n');
  }

  /** The phone asks the user for permission. The app only learns the answer when the user returns to it. */
  async _onEnableClick(): Promise<void> {
    const { deviceServices, platform } = app;
    await (platform.ios
      ? deviceServices.openCallerIdSettings()
      : deviceServices.requestCallerIdPermissions());
    // Another screen may have opened meanwhile.
    if (!this.disposed) answerSetupScreen(this.context, true);
  }

  _onSkipClick(): void {
    answerSetupScreen(this.context);
  }

  override handleBackButtonAction(): boolean {
    answerSetupScreen(this.context);
    return true;
  }
}
