import { isEqual } from 'lodash-es';
import type { Attributes } from '../../framework/records/model';
import type { TarvoView } from '../../ui/tarvo-view';
import type { ComingChange } from '../drafts/as-if-entered';
import { type GuardedScreen, LeaveGuard } from '../drafts/leave-guard';

/** A screen above a form, where the user edits some values of the form's record: the `parentModel` of the context. */
interface ValuesEditor extends TarvoView {
  /** The edited values, in the record's format. */
  getValues(): Attributes;
  /** Replaces the question whether to discard the changes. */
  askToDiscard?(): Promise<boolean>;
}

/**
 * Returns the values from a screen above a form to the form's record: when the user is done, and also when the screen
 * closes although the user hasn't left it, for example because the session expired. The form then keeps them in its draft.
 */
export class EditedValues implements GuardedScreen {
  readonly leaveGuard = new LeaveGuard(this);
  readonly isAboveForm = true;
  readonly #editor: ValuesEditor;
  /** The values that the record has, or that the user has discarded. */
  #former?: Attributes;

  constructor(editor: ValuesEditor) {
    this.#editor = editor;
    editor.once('view:dispose', () => this.leaveGuard.end());
  }

  get el(): HTMLElement {
    return this.#editor.el;
  }

  /** Called when the screen has the record's values. */
  begin(): void {
    this.#former = this.#editor.getValues();
    this.leaveGuard.start();
  }

  hasUnsavedChanges(): boolean {
    return this.#former !== undefined && !isEqual(this.#editor.getValues(), this.#former);
  }

  async askToDiscard(): Promise<boolean | undefined> {
    return this.#editor.askToDiscard?.();
  }

  discardChanges(): void {
    this.#former = this.#editor.getValues();
  }

  /** Leaves the record as it is if the user hasn't changed anything. */
  keepChanges(): void {
    const { record, values } = this.describeChanges() ?? {};
    record?.set(values);
    this.discardChanges();
  }

  describeChanges(): ComingChange | undefined {
    const record = this.#editor.context.get('parentModel');
    return record && this.hasUnsavedChanges() ? { record, values: this.#editor.getValues() } : undefined;
  }
}
