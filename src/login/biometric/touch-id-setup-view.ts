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

/** Offers to sign in with a finger or a face from now on. */
export class TouchIdSetupView extends TarvoView {
  override _stringType = 'touchid-setup';
  override template = 'touchid-setup';
  override className = 'setup-step';
  override _bodyScroll = true;
  /** The phone knows a finger or a face; otherwise the user is told where to change that. */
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

  /** The user may come back from the phone's own settings. */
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
