import { omit, pick } from 'lodash-es';
import { app } from '../../framework/app';
import { copyAttributes } from '../../framework/records/bean-changes';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { enterAgain } from './drafts';
import type { FormParts } from './form-parts';
import type { OwnChanges } from './own-changes';

/** The form that can be taken away before its record is saved. */
interface DraftedForm {
  /** The record as the server has it; none for a new one. */
  _modelBackup: Attributes | null;
  /** The id that a new record gets. */
  newId: string;
  parts?: FormParts;
  backupModel(attributes: Attributes): void;
}

/** Brings back what the user has entered before the screen was taken away, as when the sign-in has run out. */
export class FormDraft {
  readonly #form: DraftedForm;
  readonly #record: TarvoBean;
  readonly #changes: OwnChanges;
  /** Who has opened the screen, and where: by that the draft is found again. */
  readonly #place: [userId: string | undefined, screen: string];
  #isTaken = false;

  constructor(form: DraftedForm, record: TarvoBean, changes: OwnChanges) {
    this.#form = form;
    this.#record = record;
    this.#changes = changes;
    const address = app.navigation.history.getCurrentUrl();
    // A picker can open a second form of the same kind over this one.
    const isOnTop = app.controller.layoutManager.isDynamicLayoutLoaded();
    this.#place = [app.user.get('id'), [address, record.module, record.id, isOnTop].join(' ')];
  }

  /** Enters the values of the draft, once. */
  take(): void {
    if (this.#isTaken) return;
    this.#isTaken = true;
    const draft = app.drafts.take(...this.#place);
    if (!draft) return;
    const { _modelBackup } = this.#form;
    this.#form.newId = draft.newId;
    this.#changes.begin();
    if (_modelBackup) this.#form.backupModel({ ..._modelBackup, ...draft.before });
    enterAgain(this.#record, draft);
    if (draft.parts) this.#form.parts?.enterDraft(draft.parts);
  }

  /** Keeps what the user has entered, for whoever opens the same screen again. */
  keep(): void {
    const { _modelBackup, newId, parts } = this.#form;
    const hasParts = parts?.hasChanges();
    if (!this.#changes.names.length && !hasParts) return;
    // By its date the server finds out what somebody else has changed since.
    const own = omit(this.#changes.values, parts?.separateFields ?? []);
    const values = copyAttributes({ ...pick(_modelBackup, 'date_modified'), ...own });
    const before = pick(_modelBackup, Object.keys(values));
    app.drafts.keep(...this.#place, { values, before, newId, parts: hasParts && parts?.getDraft() });
  }
}
