import { app } from '../../framework/app';
import type { UnsavedForm } from './unsaved-form';

/** Brings back what the user has entered before the screen was taken away, as when the sign-in has run out. */
export class FormDraft {
  readonly #unsaved: UnsavedForm;
  /** Who has opened the screen, and where: by that the draft is found again. */
  readonly #place: [userId: string | undefined, screen: string];
  #isTaken = false;

  constructor(unsaved: UnsavedForm) {
    this.#unsaved = unsaved;
    const { module, id } = unsaved.record;
    const address = app.navigation.history.getCurrentUrl();
    // A picker can open a second form of the same kind over this one.
    const isOnTop = app.controller.layoutManager.isDynamicLayoutLoaded();
    this.#place = [app.user.get('id'), [address, module, id, isOnTop].join(' ')];
  }

  /** Enters what the draft holds, once. */
  take(): void {
    if (this.#isTaken) return;
    this.#isTaken = true;
    const draft = app.drafts.take(...this.#place);
    if (draft) this.#unsaved.enterDraft(draft);
  }

  /** Keeps what the user has entered until the same screen is opened again. */
  keep(): void {
    const draft = this.#unsaved.getDraft();
    if (draft) app.drafts.keep(...this.#place, draft);
  }
}
