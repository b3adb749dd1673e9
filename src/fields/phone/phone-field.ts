import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { TarvoField } from '../base/tarvo-field';
import { type ListText, toPlainText } from '../list-text';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    phone: typeof PhoneField;
  }
}

interface PhoneAction {
  name: string;
  label: string;
  action(): unknown;
}

/** A phone number. */
export class PhoneField extends TarvoField {
  static override listText?: ListText = toPlainText;
  override direction = 'ltr' as const;
  override fieldType = 'tel';
  /** What the user can do with the number. Extensions can add to it. */
  availableActions: PhoneAction[] = [
    { name: 'sms', label: 'LBL_SMS_BUTTON', action: () => app.deviceServices.sendSms(String(this.value)) },
    {
      name: 'call',
      label: 'LBL_CALL_BUTTON',
      action: () => app.deviceServices.callPhone(String(this.value), { model: this.model }),
    },
  ];

  override events(own?: DomEvents): DomEvents {
    return super.events({ 'click .field-detail__value a': this.onClickNumber, ...own });
  }

  /** Asks whether to call the number or send a message. */
  onClickNumber(event: JQuery.TriggeredEvent): void {
    event.preventDefault();
    const actions = this.availableActions;
    const labels = actions.map(({ label }) => app.lang.get(label));
    const title = String(this.value);
    app.dialogs.showActionSheet(labels, { title, onSelectCb: (index) => actions[index]?.action() });
  }
}
