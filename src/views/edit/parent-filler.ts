import { ServerAnswers } from '../../app/field-rules/server-answers';
import { isWhole } from '../../framework/records/known-values';
import type { Attributes } from '../../framework/records/model';
import type { EditView } from './edit-view';
import { nameAfterParent, nameParent, PARENT_FIELDS } from './parent-values';

/** Fills the form of a new record with values from its parent, the record through whose link it is created. */
export class ParentFiller {
  readonly #form: EditView;
  #hasStarted = false;

  constructor(form: EditView) {
    this.#form = form;
  }

  /**
   * Loads the parent if necessary, and again when the connection is back if the device lacks some of its values. Only the
   * first call does anything.
   */
  start(): void {
    const { model, context } = this.#form;
    const { link, parentModel, parentModule } = context.attributes;
    if (this.#hasStarted || !model || !link || !parentModule || !parentModel?.id) return;
    this.#hasStarted = true;
    const answers = ServerAnswers.of(model);
    // The parent's id is known in any case.
    const fill = (isComplete: boolean) => {
      this.#fill(parentModel.attributes, parentModule, link);
      if (!isComplete) answers.postpone('parent', ask);
    };
    // Without a connection, the device answers with what it knows.
    const isKnown = () => isWhole(parentModel.attributes);
    // A save waits for this too: required fields may get their values from the parent.
    const ask = () =>
      answers.wait(
        'parent',
        parentModel.fetchAsync({ isServerFirst: true }),
        () => fill(isKnown()),
        () => fill(false),
      );
    answers.followConnection(this.#form);
    if (parentModel.dataFetched) fill(isKnown());
    else ask();
  }

  #fill(parent: Attributes, module: string, link: string): void {
    const { model, unsaved, context, options, disposed } = this.#form;
    if (disposed || !model || !unsaved) return;
    const { defaultFieldsValues = {} } = options.data ?? {};
    unsaved.fillIn(() => {
      if (context.get('duplicate')) {
        // A copy has the values of the original.
        nameParent(model, { values: parent, module, link });
        return;
      }
      if (!this.#form.isTyping('name', model)) nameAfterParent(model, parent);
      const isKnown = PARENT_FIELDS.every((name) => name in defaultFieldsValues);
      if (!isKnown) this.#form._populateParentInfo(parent, module, link);
    });
  }
}
