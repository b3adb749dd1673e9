import { app } from '../../framework/app';
import type { FieldState } from '../../framework/components/field-states';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { isOn } from '../../framework/utils/is-on';
import { isCurrencyKnown } from '../currency/amount-text';
import { EnumField } from '../enum/enum-field';
import type { ListText } from '../list-text';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    'discount-select': typeof DiscountSelectField;
  }
}

const PERCENT = 'percent';
const AMOUNT = 'amount';
/** The field with the discount itself. */
const NUMBER = 'discount_amount';

/** Chooses whether a discount is a percentage or an amount. The record stores this as a flag. */
export class DiscountSelectField extends EnumField {
  static override listText?: ListText = (value, _field, record) =>
    isOn(value) ? '%' : (getCurrency(record)?.iso4217 ?? '');

  override bindDataChange(): void {
    super.bindDataChange();
    if (this.model) this.listenTo(this.model, 'change:currency_id', this.render);
  }

  override onBeforeRender(): void {
    const { symbol = '', iso4217 = '' } = getCurrency(this.model) ?? {};
    this.items = [
      [AMOUNT, `${symbol}(${iso4217})`],
      [PERCENT, '%'],
    ];
    super.onBeforeRender();
  }

  override getRuledNames(): string[] {
    return [...super.getRuledNames(), NUMBER];
  }

  /** Another kind makes the same number another discount, so users can only choose it if they can enter the number. */
  override get ruledState(): FieldState {
    const { isHidden, isLocked, ...own } = super.ruledState;
    const number = this.view.getFieldState(this.model, NUMBER);
    return {
      ...own,
      isHidden: isHidden || number.isHidden,
      isLocked: isLocked || number.isLocked || (this.isEdit && !this.#canEnterNumber()),
    };
  }

  /** The currency can still arrive while the record is loading. */
  #canEnterNumber(): boolean {
    const { readonly, required } = this.view.getField(NUMBER, this.model)?.def ?? {};
    const mayEdit = app.acl.hasAccessToModel('edit', this.model, NUMBER);
    return mayEdit && !(readonly && !required) && isCurrencyKnown({ name: NUMBER }, this.model);
  }

  protected override toKey(value: unknown): string {
    return isOn(value) ? PERCENT : AMOUNT;
  }

  override unformat(value: unknown): boolean {
    return value === PERCENT;
  }
}

function getCurrency(record: TarvoBean) {
  const id =
    record.get('currency_id') ||
    record.getFieldDefinition('currency_id')?.default ||
    app.user.getPreference('currency_id') ||
    app.currency.getBaseCurrencyId();
  return app.metadata.getCurrency(String(id));
}
