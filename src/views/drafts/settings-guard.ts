import type { LeaveQuestion } from '../../app/screens/leave-check';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import type { TarvoView } from '../../ui/tarvo-view';
import { getPlaceOnTop } from './draft-place';
import { type DraftPlace, describeScreen, type KeptDraft, type Opening } from './drafts';
import { discardUnasked, type GuardedScreen, LeaveGuard } from './leave-guard';

/**
 * The name of the draft of a screen with an address. The others add their place: one can lie on another, such as the filter for
 * the records from which the user chooses one for a filter.
 */
const DRAFT = 'settings';

/** The screen has them again, or can't open any more, because its report or its list is gone. */
export function forgetChoices(userId = app.user.get('id')): void {
  const names = [...(app.drafts?.getAll(userId).keys() ?? [])];
  for (const name of names) if (name.startsWith(DRAFT)) app.drafts?.take(userId, name);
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
  #unsaved?: [screen: string, draft: KeptDraft];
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
      forgetChoices(this.#userId);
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

  get #draft(): [screen: string, draft: KeptDraft] {
    const { place } = getPlaceOnTop(this.#screen) ?? {};
    return [place ? `${DRAFT} ${place}` : DRAFT, describeScreen(this.#place)];
  }

  hasUnsavedChanges(): boolean {
    return !this.isSettled && this.#hasChanges();
  }

  discardChanges(): void {
    this.isSettled = true;
  }

  /** The session has expired, for example. */
  keepChanges(): void {
    app.drafts?.keep(this.#userId, ...this.#draft);
  }

  /** The choices that the user had made on a screen with an address when the app closed it. */
  findKept(): Attributes | undefined {
    const draft = app.drafts?.getAll(this.#userId).get(DRAFT);
    const isOwn = draft?.address === this.#address && !draft.opening;
    // Only this class stores something under this name.
    return isOwn ? (draft.data as { chosen: Attributes }).chosen : undefined;
  }

  describeDraft(): [screen: string, draft: KeptDraft] | undefined {
    return this.#unsaved ?? (this.hasUnsavedChanges() ? this.#draft : undefined);
  }

  /** Saves the choices. They return if the session expires meanwhile, or if the phone closes the app. */
  async settle(save: () => Promise<void>): Promise<void> {
    const draft = this.#draft;
    this.#unsaved = draft;
    this.isSettled = true;
    try {
      await save();
    } catch (error) {
      this.isSettled = false;
      if (this.#screen.disposed && app.navigation.history.isReturning) {
        app.drafts?.keep(this.#userId, ...draft);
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
