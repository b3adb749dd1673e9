import { TarvoField } from '../../../../fields/base/tarvo-field';
import type { DomEvents } from '../../../../framework/components/element-owner';

declare module '../../../../ui/component-registry' {
  interface FieldTypes {
    street: typeof StreetField;
  }
}

/** The street of an address. It can have several lines, and the input grows with them. */
export class StreetField extends TarvoField {
  override fieldTag = 'textarea';

  override events(own?: DomEvents): DomEvents {
    return super.events({ 'input textarea': this.#fit, ...own });
  }

  override onAfterRender(): void {
    super.onAfterRender();
    this.#fit();
  }

  /** Some web views can't grow an input with its text. */
  #fit(): void {
    this.$('.street__room').text(`${this.$('textarea').val()}\n`);
  }
}
