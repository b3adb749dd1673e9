import { difference } from 'lodash-es';
import { app } from '../../framework/app';
import { ADOPTED } from '../../framework/records/record-versions';
import type { KeptDraft } from './drafts';
import { handOutLostTexts } from './lost-texts';
import type { UnsavedForm } from './unsaved-form';

/** Restores what the user had entered when the screen was closed, for example because the session expired. */
export class FormDraft {
  readonly #unsaved: UnsavedForm;
  /** The user and the screen. They identify the draft. */
  readonly #place: [userId: string | undefined, screen: string];
  readonly #opening: Pick<KeptDraft, 'address' | 'module' | 'isNew'>;
  #isTaken = false;

  constructor(unsaved: UnsavedForm, origin: unknown[]) {
    this.#unsaved = unsaved;
    const { module, id } = unsaved.record;
    const address = app.navigation.history.getCurrentUrl();
    this.#place = [app.user.get('id'), [address, module, id, ...origin].join(' ')];
    this.#opening = { address, module, isNew: !id };
  }

  /** Enters the values of the draft and removes it. Returns whether there was one. */
  take(): boolean {
    if (this.#isTaken) return false;
    this.#isTaken = true;
    const draft = app.drafts.take(...this.#place);
    if (!draft) return false;
    const { record } = this.#unsaved;
    const kept = handOutLostTexts(record, draft);
    this.#unsaved.enterDraft(kept);
    const entered = Object.keys(draft.values);
    const lost = difference(entered, Object.keys(kept.values));
    // Totals follow the server's values in place of the lost ones.
    if (lost.length) record.trigger(ADOPTED, entered, lost);
    return true;
  }

  /** The form hasn't loaded its record yet, and only then enters the draft. */
  get isWaiting(): boolean {
    return !this.#isTaken && app.drafts.has(...this.#place);
  }

  /** The user discards what the form hasn't entered yet. */
  drop(): void {
    if (this.isWaiting) app.drafts.take(...this.#place);
  }

  /** Stores what the user has entered until the same screen is opened again. */
  keep(): void {
    const draft = this.#unsaved.getDraft();
    if (draft) app.drafts.keep(...this.#place, { ...draft, ...this.#opening });
  }
}
