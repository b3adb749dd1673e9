import { NavigationInitiator } from '../../app/navigation/navigation-initiator';
import type { LeaveQuestion } from '../../app/screens/leave-check';
import type { TarvoView } from '../../ui/tarvo-view';
import { type GuardedScreen, LeaveGuard } from './leave-guard';

/**
 * Asks before the user loses their choices on a screen that saves them all at once, such as settings. Only "Cancel" discards
 * them without a question.
 */
export class SettingsGuard implements GuardedScreen {
  /** The settings are saved, or the user has discarded the changes. */
  isSettled = false;
  readonly #guard = new LeaveGuard(this);
  readonly #screen: TarvoView;
  readonly #hasChanges: () => boolean;

  constructor(screen: TarvoView, hasChanges: () => boolean) {
    this.#screen = screen;
    this.#hasChanges = hasChanges;
    screen.once('view:after:render', () => this.#guard.start());
    screen.once('view:dispose', () => {
      // Only what somebody has written returns.
      this.discardChanges();
      this.#guard.end();
    });
  }

  get el(): HTMLElement {
    return this.#screen.el;
  }

  hasUnsavedChanges(): boolean {
    return !this.isSettled && this.#hasChanges();
  }

  discardChanges(): void {
    this.isSettled = true;
  }

  answer(question: LeaveQuestion): void {
    // Nothing but "Cancel" leads up from here.
    if (question.params?.initiator === NavigationInitiator.UP) this.discardChanges();
    this.#guard.answer(question);
  }
}
