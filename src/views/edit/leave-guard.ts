import type { LeaveQuestion } from '../../app/screens/leave-check';
import { app } from '../../framework/app';

/** A screen on which something can be entered. */
export interface GuardedScreen {
  el: HTMLElement;
  /** The whole screen, where the form is only a part of it. */
  overlayTarget?: HTMLElement;
  hasUnsavedChanges(): boolean;
  discardChanges(): void;
  /** A question of its own in place of the common one: true gives up what was entered, undefined leaves it to that. */
  askToDiscard?(): Promise<boolean | undefined>;
}

/** Sees to it that only the user gives up what was entered. */
export class LeaveGuard {
  readonly #screen: GuardedScreen;
  #isBusy = false;
  #isAsking = false;

  constructor(screen: GuardedScreen) {
    this.#screen = screen;
  }

  /** The page itself can be left as well; for that the browser has a question of its own. */
  start(): void {
    window.addEventListener('beforeunload', this.#onPageLeave);
  }

  end(): void {
    window.removeEventListener('beforeunload', this.#onPageLeave);
  }

  readonly #onPageLeave = (event: BeforeUnloadEvent): void => {
    if (this.#screen.hasUnsavedChanges()) event.preventDefault();
  };

  /**
   * While the record is being saved or deleted, the screen stays until it knows how that ended, and takes nothing from a
   * keyboard: that would get lost.
   */
  setBusy(isBusy: boolean): void {
    this.#isBusy = isBusy;
    (this.#screen.overlayTarget ?? this.#screen.el).inert = isBusy;
  }

  answer({ callback }: LeaveQuestion): void {
    if (this.#isBusy) callback({ cancel: true });
    else if (!this.#screen.hasUnsavedChanges()) callback({});
    else if (this.#isAsking) callback({ cancel: true });
    else this.#askToDiscard().then((isDiscarded) => callback({ cancel: !isDiscarded }));
  }

  async #askToDiscard(): Promise<boolean> {
    this.#isAsking = true;
    const isDiscarded = (await this.#screen.askToDiscard?.()) ?? (await askToDiscard());
    this.#isAsking = false;
    if (isDiscarded) this.#screen.discardChanges();
    return isDiscarded;
  }
}

function askToDiscard(): Promise<boolean> {
  return app.dialogs.showConfirm(app.lang.get('LBL_MOBILE_UNSAVED_TEXT'), {
    title: app.lang.get('LBL_MOBILE_UNSAVED_TITLE'),
    buttonLabels: [app.lang.get('LBL_MOBILE_KEEP_EDITING'), app.lang.get('LBL_MOBILE_DISCARD')],
    isDestructive: true,
  });
}
