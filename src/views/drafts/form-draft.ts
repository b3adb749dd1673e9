import { difference, pick } from 'lodash-es';
import { logError } from '../../app/logger';
import { app } from '../../framework/app';
import { ADOPTED } from '../../framework/records/record-versions';
import { toPlain } from '../../framework/records/remembered-values';
import type { UnsavedForm } from '../edit/unsaved-form';
import type { Draft, KeptForm } from './drafts';
import { handOutLostTexts, handOutTexts } from './lost-texts';

/** Tells forms apart that open on the same address, and how to open this one again. */
interface FormOrigin extends Pick<KeptForm, 'place' | 'opening'> {
  source: unknown[];
}

/** Restores what the user had entered when the screen was closed, for example because the session expired. */
export class FormDraft {
  readonly #unsaved: UnsavedForm;
  /** The user and the screen. They identify the draft. */
  readonly #place: [userId: string | undefined, screen: string];
  readonly #origin: Omit<KeptForm, keyof Draft>;
  #isTaken = false;

  constructor(unsaved: UnsavedForm, { place, opening, source }: FormOrigin) {
    this.#unsaved = unsaved;
    const { module, id } = unsaved.record;
    const { history } = app.navigation;
    const address = history.getCurrentUrl();
    this.#place = [app.user.get('id'), [address, module, id, place, ...source].join(' ')];
    this.#origin = { address, data: history.getData(address), module, isNew: !id, place, opening };
  }

  /** Enters the values of the draft and removes it. Returns whether there was one. */
  take(): boolean {
    if (this.#isTaken) return false;
    this.#isTaken = true;
    // Only this form stores something under its name.
    const draft = app.drafts?.take(...this.#place) as KeptForm | undefined;
    if (!draft) return false;
    const { record } = this.#unsaved;
    const kept = handOutLostTexts(record, draft);
    try {
      this.#unsaved.enterDraft(kept);
    } catch (error) {
      // Another version of the app or of an extension can have stored it. At least the texts aren't lost.
      logError('Failed to enter a draft. ', error);
      handOutTexts(draft);
    }
    const entered = Object.keys(draft.values);
    const lost = difference(entered, Object.keys(kept.values));
    // Totals follow the server's values in place of the lost ones.
    if (lost.length) record.trigger(ADOPTED, entered, lost);
    return true;
  }

  /** The form hasn't loaded its record yet, and only then enters the draft. */
  get isWaiting(): boolean {
    return !this.#isTaken && Boolean(app.drafts?.has(...this.#place));
  }

  /** The user has discarded everything, or the server has it. */
  end(): void {
    app.drafts?.take(...this.#place);
    app.drafts?.write();
  }

  /** The record is gone. The user can copy what they have written. */
  handOut(): void {
    const [userId, screen] = this.#place;
    const draft = app.drafts?.take(userId, screen) ?? this.describe()?.[1];
    if (draft) handOutTexts(draft);
  }

  /** The user can copy what they have written in these fields. */
  handOutFields(names: string[]): void {
    const draft = this.describe()?.[1];
    if (draft) handOutTexts({ ...draft, labels: pick(draft.labels, names), items: [] });
  }

  /** Stores what the user has entered until the same screen is opened again. */
  keep(): void {
    const [screen, draft] = this.describe() ?? [];
    if (screen && draft) app.drafts?.keep(this.#place[0], screen, draft);
  }

  /** What the user has entered here. A draft that the form hasn't entered yet stays where it is. */
  describe(): [screen: string, draft: KeptForm] | undefined {
    const draft = this.isWaiting ? undefined : this.#unsaved.getDraft();
    const data = toPlain(this.#origin.data);
    return draft && [this.#place[1], { ...draft, ...this.#origin, data }];
  }
}
