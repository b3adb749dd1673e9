import { DorvaneExpressionContext } from '../../app/field-rules/dorvane-expression-context';
import { type CollectionFieldsView, getRecordRules, korvelLogic } from '../../app/utils/korvel-logic';
import { FieldStates } from '../../framework/components/field-states';
import type { View } from '../../framework/components/view';
import { Emitter } from '../../framework/emitter';
import type { Bean } from '../../framework/records/bean';
import type { TarvoBean } from '../../framework/records/tarvo-bean';

/**
 * Applies the server's rules to a group of line items and to its items, whether they are shown or not. The rules also
 * calculate the totals.
 */
export class GroupRules extends Emitter implements CollectionFieldsView {
  /** The server's rules recognize an edit view by this name. */
  readonly name = 'edit';
  readonly fieldStates = new FieldStates();
  readonly model: TarvoBean;
  disposed = false;
  readonly #ofGroup: DorvaneExpressionContext;
  #view?: View;

  constructor(group: TarvoBean) {
    super();
    this.model = group;
    korvelLogic.setupForView(this);
    this.#ofGroup = new DorvaneExpressionContext(this, group);
    this.#ofGroup.initialize(getRecordRules(group.module, this));
    const items = group.getRecords('product_bundle_items');
    // An item in another currency counts with the present rate, which can be another one than before.
    if (items)
      this.listenTo(items, 'change:currency_id', () => items.first()?.trigger('change', items.first(), {}));
  }

  /** Lets a view show the states of the fields. */
  showIn(view: View): void {
    this.#view = view;
    view.fieldStates = this.fieldStates;
  }

  onFieldStatesChange(record: Bean, names: string[]): void {
    this.#view?.onFieldStatesChange(record, names);
  }

  isTyping(name: string, record: TarvoBean): boolean {
    return this.#view?.isTyping(name, record) ?? false;
  }

  dispose(): void {
    this.disposed = true;
    this.#ofGroup.dispose();
    this.trigger('view:dispose');
    this.stopListening();
  }
}
