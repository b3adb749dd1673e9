import type { LeaveQuestion } from '../../app/screens/leave-check';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import type { TarvoView } from '../../ui/tarvo-view';
import { getPlaceOnTop } from './draft-place';
import { type DraftPlace, describeScreen, type KeptDraft } from './drafts';
import { discardUnasked, type GuardedScreen, LeaveGuard } from './leave-guard';
import type { Opening } from './openings';

/** The name of the draft. Only one such screen can be open. */
const DRAFT = 'settings';

/** The screen can't open any more, because its report or its list is gone. */
export function forgetChoices(): void {
  app.drafts?.take(app.user.get('id'), DRAFT);
}

/** What the user has chosen on a screen, as plain data: a part of its opening, or the data of a screen with an address. */
type Choices = Partial<Opening> | { chosen: Attributes };

/**
 * Keeps the choices on a screen that saves them all at once, such as settings or a filter: they return with the screen after the
 * app has closed it. Asks before the user loses them, as a form does, unless `isAsked` is false.
 */
export class SettingsGuard implements GuardedScreen {
  /** The settings are saved, or the user has discarded the changes. */
  isSettled = false;
  /** Choices that the server may not have yet. */
  #unsaved?: KeptDraft;
  readonly askToDiscard?: GuardedScreen['askToDiscard'];
  readonly #guard = new LeaveGuard(this);
  readonly #userId = app.user.get('id');
  readonly #address = app.navigation.history.getCurrentUrl();
  readonly #screen: TarvoView;
  readonly #hasChanges: () => boolean;
  readonly #describe: () => Choices;

  constructor(
    screen: TarvoView,
    hasChanges: () => boolean,
    describe: () => Choices,
    { isAsked = true } = {},
  ) {
    this.#screen = screen;
    this.#hasChanges = hasChanges;
    this.#describe = describe;
    if (!isAsked) this.askToDiscard = discardUnasked;
    screen.once('view:after:render', () => {
      // The screen has it now.
      app.drafts?.take(this.#userId, DRAFT);
      this.#guard.start();
    });
    screen.once('view:dispose', () => {
      const place = getPlaceOnTop(screen);
      if (place) Object.assign(place, this.#place);
      this.#guard.end();
    });
  }

  get el(): HTMLElement {
    return this.#screen.el;
  }

  get #place(): DraftPlace {
    const choices = this.#describe();
    const place = getPlaceOnTop(this.#screen);
    return place
      ? { ...place, opening: { ...place.opening, ...choices } }
      : { address: this.#address, data: choices, module: 'Settings', isNew: false };
  }

  hasUnsavedChanges(): boolean {
    return !this.isSettled && this.#hasChanges();
  }

  discardChanges(): void {
    this.isSettled = true;
  }

  /** The session has expired, for example. */
  keepChanges(): void {
    app.drafts?.keep(this.#userId, DRAFT, describeScreen(this.#place));
  }

  /** The choices that the user had made on a screen with an address when the app closed it. */
  findKept(): Attributes | undefined {
    const draft = app.drafts?.getAll(this.#userId).get(DRAFT);
    const isOwn = draft?.address === this.#address && !draft.opening;
    // Only this class stores something under this name.
    return isOwn ? (draft.data as { chosen: Attributes }).chosen : undefined;
  }

  describeDraft(): [screen: string, draft: KeptDraft] | undefined {
    if (this.#unsaved) return [DRAFT, this.#unsaved];
    return this.hasUnsavedChanges() ? [DRAFT, describeScreen(this.#place)] : undefined;
  }

  /** Saves the choices. They return if the session expires meanwhile, or if the phone closes the app. */
  async settle(save: () => Promise<void>): Promise<void> {
    const draft = describeScreen(this.#place);
    this.#unsaved = draft;
    this.isSettled = true;
    try {
      await save();
    } catch (error) {
      this.isSettled = false;
      if (this.#screen.disposed && app.navigation.history.isReturning) {
        app.drafts?.keep(this.#userId, DRAFT, draft);
        await app.drafts?.write();
      }
      throw error;
    } finally {
      this.#unsaved = undefined;
    }
  }

  /** Keeps the screen open while the choices are being saved. */
  setBusy(isBusy: boolean): void {
    this.#guard.setBusy(isBusy);
  }

  answer(question: LeaveQuestion): void {
    this.#guard.answer(question);
  }
}
