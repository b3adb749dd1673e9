import type { LeaveQuestion } from '../../app/screens/leave-check';
import { app } from '../../framework/app';
import type { TarvoView } from '../../ui/tarvo-view';
import { type DraftPlace, describeScreen, type KeptDraft } from './drafts';
import { type GuardedScreen, LeaveGuard } from './leave-guard';

/** The name of the draft. Only one such screen can be open. */
const DRAFT = 'settings';

/** Asks before the user loses the changed settings of a screen, as a form does. */
export class SettingsGuard implements GuardedScreen {
  /** The settings are saved, or the user has discarded the changes. */
  isSettled = false;
  readonly #guard = new LeaveGuard(this);
  readonly #userId = app.user.get('id');
  readonly #screen: TarvoView;
  readonly #hasChanges: () => boolean;
  readonly #describe?: () => DraftPlace;

  /** `describe` says how the screen opens with the changes after the phone has closed the app. */
  constructor(screen: TarvoView, hasChanges: () => boolean, describe?: () => DraftPlace) {
    this.#screen = screen;
    this.#hasChanges = hasChanges;
    this.#describe = describe;
    screen.once('view:after:render', () => {
      // The screen has it now.
      app.drafts?.take(this.#userId, DRAFT);
      this.#guard.start();
    });
    screen.once('view:dispose', () => this.#guard.end());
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

  /** The session has expired, for example. */
  keepChanges(): void {
    const draft = this.describeDraft();
    if (draft) app.drafts?.keep(this.#userId, ...draft);
  }

  /** The data with which the screen of a module opens again, until it is shown. */
  findKept(module: string): unknown {
    const draft = app.drafts?.getAll(this.#userId).get(DRAFT);
    return draft?.module === module ? draft.data : undefined;
  }

  describeDraft(): [screen: string, draft: KeptDraft] | undefined {
    if (!this.#describe || !this.hasUnsavedChanges()) return undefined;
    return [DRAFT, describeScreen(this.#describe())];
  }

  answer(question: LeaveQuestion): void {
    this.#guard.answer(question);
  }
}
