/*
 * Asks for one decision and passes it on through the context: the download button answers with
 * true, while cancel and the back button answer with nothing. The checkbox for cellular data
 * changes a stored setting at once, so it takes effect whichever answer follows.
 */
import { answerSetupScreen } from '../../app/start-up/setup-screen';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { StaticView } from '../../ui/static-view';
import { hasCellularChoice, isCellularAllowed, toggleCellular } from './cellular-choice';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'bulk-load-setup': typeof BulkLoadSetupView;
  }
}

/** Asks new users whether to download their records to the device. */
export class BulkLoadSetupView extends StaticView {
  override _stringType = 'bulk-load-setup';
  override template = 'bulk-load-setup';
  override className = 'setup-step bulk-load-setup';
  override _bodyScroll = true;
  /**
   * Both values are read once, when the view is created. A later toggle changes the stored setting
   * but not this field.
   */
  readonly hasCellularChoice = hasCellularChoice();
  readonly isCellularAllowed = isCellularAllowed();

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'change .js-checkbox-toggle--cellular': toggleCellular,
      'click .bulk-load-setup__download': () => answerSetupScreen(this.context, true),
      'click .bulk-load-setup__cancel': () => answerSetupScreen(this.context),
      ...own,
    });
  }

  override onAfterRender(): void {
    super.onAfterRender();
    app.alert.dismiss('offline_encryption');
  }

  /**
   * Going back counts as declining, so the setup never stays unanswered.
   */
  override handleBackButtonAction(): boolean {
    answerSetupScreen(this.context);
    return true;
  }
}
