import { isString } from 'lodash-es';
import { app } from '../../framework/app';
import type { FieldOptions } from '../../framework/components/field';
import { isKnown } from '../../framework/records/known-values';
import { isOn } from '../../framework/utils/is-on';
import { TarvoField } from '../base/tarvo-field';
import type { ListText } from '../list-text';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    bool: typeof BoolField;
  }
}

/** A yes/no value. */
export class BoolField extends TarvoField {
  static override listText?: ListText = (value, field, record) => {
    const { module } = record;
    if (!isKnown(record, field.name)) return '';
    if (field.name === 'is_escalated') return isOn(value) ? app.lang.get('LBL_IS_ESCALATED', module) : '';
    const label = app.lang.get(field.label || field.vname || field.name, module);
    return `${label}: ${toAnswer(value)}`;
  };
  /** The field is a switch, which takes effect without a redraw. */
  isTypeToggler = false;

  override initialize(options: FieldOptions): void {
    super.initialize(options);
    this.isTypeToggler = this.def.mode === 'toggler';
  }

  /** A form shows an empty value as unchecked, so it saves it as unchecked too. */
  override onBeforeRender(): void {
    super.onBeforeRender();
    const { isEdit, model, name } = this;
    if (isEdit && !model.has(name) && isKnown(model, name)) model.set(name, false, { silent: true });
  }

  override format(value: unknown): unknown {
    return isOn(value);
  }

  /** The value in words. Empty if the phone doesn't know it. */
  get answer(): unknown {
    const { model, name, value } = this;
    // The server has yet to calculate it.
    if (isString(value)) return value;
    return isKnown(model, name) ? toAnswer(value) : '';
  }

  override unformat(): unknown {
    return this.$(this.fieldTag).prop('checked');
  }

  override onFieldChange(event: JQuery.TriggeredEvent): void {
    if (this.isTypeToggler) this.model.set(this.name, this.unformat(), { silent: true });
    else super.onFieldChange(event);
  }
}

const toAnswer = (value: unknown) => app.lang.get(isOn(value) ? 'LBL_YES' : 'LBL_NO');
