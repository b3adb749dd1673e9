import type { DomEvents } from '../../framework/components/element-owner';
import type { Switcher, SwitcherOptions, SwitchOptions } from '../../ui/container/switcher';
import { StaticView } from '../../ui/static-view';

interface NavigationButton {
  show: boolean;
  enabled: boolean;
  /** A label key, or the name of the next module. */
  label: string;
  icon: string | false;
}

export interface NavigationState {
  nextBtn?: Partial<NavigationButton>;
  backBtn?: Partial<NavigationButton>;
  /** Why the lead can't be converted yet. */
  validationError?: string;
}

/** The buttons for moving between steps and for converting the lead after the last step. */
export class LeadConversionNavigationView extends StaticView implements Switcher {
  override template = 'lead-conversion-navigation-view';
  override className = 'lead-conversion__navigation';
  parentCss = 'lead-conversion__bar';
  nextBtn: NavigationButton = {
    show: true,
    enabled: false,
    label: 'LBL_NEXT_BUTTON_LABEL',
    icon: 'leadConversion.next',
  };
  backBtn: NavigationButton = { show: false, enabled: true, label: 'LBL_BACK', icon: 'leadConversion.back' };
  validationError?: string;
  #activeIndex = 0;

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .lead-conversion__back': () => this.#go(this.backBtn, -1),
      'click .lead-conversion__next': () => this.#go(this.nextBtn, 1),
      ...own,
    });
  }

  override initialize(options: SwitcherOptions): void {
    super.initialize(options);
    this.#activeIndex = options.activeIndex ?? 0;
  }

  #go({ enabled }: NavigationButton, by: number): void {
    if (enabled) this.trigger('view:switch', { index: this.#activeIndex + by });
  }

  update({ nextBtn, backBtn, validationError }: NavigationState): void {
    Object.assign(this.nextBtn, nextBtn);
    Object.assign(this.backBtn, backBtn);
    this.validationError = validationError;
    this.render();
  }

  syncActive({ index }: SwitchOptions): void {
    this.#activeIndex = index;
  }

  updateSubtext(): void {}
}
