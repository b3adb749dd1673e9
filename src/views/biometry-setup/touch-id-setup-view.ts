import { getBiometry } from '../../app/device/biometry';
import { answerSetupScreen } from '../../app/start-up/setup-screen';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { TarvoView } from '../../ui/tarvo-view';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'touchid-setup': typeof TouchIdSetupView;
  }
}

/** Offers to use a fingerprint or face for future sign-ins. */
export class TouchIdSetupView extends TarvoView {
  override _stringType = 'touchid-setup';
  override template = 'touchid-setup';
  override className = 'setup-step';
  override _bodyScroll = true;
  /** A fingerprint or face is set up on the phone. Otherwise the screen explains where to do that. */
  isEnrolled = false;
  readonly biometry = getBiometry();

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .touchid-setup__enable': this.onEnable,
      'click .touchid-setup__skip': this.onSkip,
      ...own,
    });
  }

  override async loadData(): Promise<void> {
    this.isEnrolled = await app.localSecurityManager.isTouchIdEnrolled();
    if (!this.disposed) this.render();
  }

  /** The user may return from the phone's settings. */
  override onAppResume(): void {
    super.onAppResume();
    this.loadData();
  }

  onEnable(): void {
    app.localSecurityManager.moveTempCredentialsToStorage();
    answerSetupScreen(this.context, true);
  }

  onSkip(): void {
    answerSetupScreen(this.context);
  }

  override handleBackButtonAction(): boolean {
    answerSetupScreen(this.context);
    return true;
  }
}
