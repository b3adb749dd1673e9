import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { TarvoField } from '../base/tarvo-field';
import { type ListText, toPlainText } from '../list-text';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    phone: typeof PhoneField;
  }
}

/** A phone number. */
export class PhoneField extends TarvoField {
  static override listText?: ListText = toPlainText;
  override direction = 'ltr' as const;
  override fieldType = 'tel';

  override events(own?: DomEvents): DomEvents {
    return super.events({ 'click .field-detail__value a': this.onClickNumber, ...own });
  }

  /** Spaces around the number don't count as a change, but the input still has to drop them. */
  override onFieldChange(event: JQuery.TriggeredEvent): void {
    const former = this.model.get(this.name);
    super.onFieldChange(event);
    if (this.model.get(this.name) === former) this.render();
  }

  /** Asks whether to call the number or send a message. */
  onClickNumber(event: JQuery.TriggeredEvent): void {
    event.preventDefault();
    const number = String(this.value);
    const actions = [
      { label: 'LBL_SMS_BUTTON', run: () => app.deviceServices.sendSms(number) },
      { label: 'LBL_CALL_BUTTON', run: () => app.deviceServices.callPhone(number, { model: this.model }) },
    ];
    const labels = actions.map(({ label }) => app.lang.get(label));
    app.dialogs.showActionSheet(labels, { title: number, onSelectCb: (index) => actions[index]?.run() });
  }
}
