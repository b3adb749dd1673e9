import { returnFocus } from '../../app/device/close-keyboard';
import { isStepBack } from '../../app/navigation/navigation-initiator';
import type { LeaveQuestion } from '../../app/screens/leave-check';
import { askToDiscard } from '../../app/utils/ask-to-discard';
import { app } from '../../framework/app';
import { exclusive } from '../../framework/utils/exclusive';
import type { ComingChange } from './as-if-entered';
import type { KeptDraft } from './drafts';

/** A screen where the user can enter data. */
export interface GuardedScreen {
  el: HTMLElement;
  /** The whole screen, if the form is only a part of it. */
  overlayTarget?: HTMLElement;
  /** The user edits something that belongs to the form below. */
  isAboveForm?: boolean;
  /** The user only chooses something there, so a question doesn't take their next keys. */
  takesNoText?: boolean;
  hasUnsavedChanges(): boolean;
  discardChanges(): void;
  /**
   * Called when the screen closes with changes that the user hasn't discarded, for example because the session expired. A
   * form keeps a draft. A screen above a form returns them to the form, which then has them in its draft.
   */
  keepChanges?(): void;
  /** What `keepChanges` would enter in the form below. */
  describeChanges?(): ComingChange | undefined;
  /** What `keepChanges` would keep of a form, and under which name. */
  describeDraft?(): [screen: string, draft: KeptDraft] | undefined;
  /**
   * Replaces the standard question. True discards what was entered, undefined shows the standard question. The signal
   * closes the question together with the screen.
   */
  askToDiscard?(signal: AbortSignal): Promise<boolean | undefined>;
}

/** For screens where Cancel needs no confirmation. */
export const discardUnasked = async (): Promise<boolean> => true;

/** Makes sure that entered data is only discarded when the user says so. */
export class LeaveGuard {
  readonly #screen: GuardedScreen;
  /** Set while the record is being saved or deleted. */
  #endBusy?: () => void;
  /** Aborted when the screen closes, possibly because the session has ended. */
  readonly #life = new AbortController();

  constructor(screen: GuardedScreen) {
    this.#screen = screen;
  }

  /** The user can also leave the page itself. The browser asks its own question then. */
  start(): void {
    app.drafts?.enter(this.#screen);
    window.addEventListener('beforeunload', this.#onPageLeave, this.#life);
  }

  /** Called when the screen closes. */
  end(): void {
    this.#life.abort();
    if (this.#screen.hasUnsavedChanges()) {
      this.#screen.keepChanges?.();
      app.navigation.history.noteUnfinished();
    }
    app.drafts?.leave(this.#screen);
  }

  readonly #onPageLeave = (event: BeforeUnloadEvent): void => {
    if (this.#screen.hasUnsavedChanges()) event.preventDefault();
  };

  /**
   * Blocks the screen and the keyboard while the record is being saved or deleted. Anything typed meanwhile would be
   * lost. Links from outside wait.
   */
  setBusy(isBusy: boolean): void {
    this.#endBusy?.();
    this.#endBusy = isBusy ? app.interruptions.hold() : undefined;
    (this.#screen.overlayTarget ?? this.#screen.el).inert = isBusy;
  }

  answer({ params, callback }: LeaveQuestion): void {
    const screen = this.#screen;
    if (this.#endBusy) {
      callback({ cancel: true });
    } else if (!screen.hasUnsavedChanges()) {
      callback({});
    } else if (screen.isAboveForm && !isStepBack({ ...params })) {
      // The user leaves the form, too. It asks about everything at once.
      screen.keepChanges?.();
      screen.discardChanges();
      callback({});
    } else {
      uncover(screen.el);
      this.#askToDiscard().then((isDiscarded) => callback({ cancel: !isDiscarded }));
    }
  }

  readonly #askToDiscard = exclusive(async () => {
    const question = new AbortController();
    const close = () => question.abort();
    this.#life.signal.addEventListener('abort', close, question);
    app.interruptions.impatience.addEventListener('abort', close, question);
    const { signal } = question;
    const isDiscarded = (await this.#screen.askToDiscard?.(signal)) ?? (await askToDiscard(signal));
    close();
    // The phone's own dialogs stay open over the next screen. An answer there doesn't count.
    if (this.#life.signal.aborted) return false;
    if (isDiscarded) this.#screen.discardChanges();
    else returnFocus();
    return isDiscarded;
  });
}

/** Shows the user what the question is about. The screens above have already agreed to close. */
function uncover(screen: HTMLElement): void {
  const { controller } = app;
  while (!screen.isConnected && controller.layoutManager.isDynamicLayoutLoaded()) controller.disposeDynamic();
}
