import $ from 'jquery';
import type { DomEvents } from '../../framework/components/element-owner';
import { TarvoField } from '../base/tarvo-field';
import { getOptionText } from '../enum/option-text';
import type { ListText } from '../list-text';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    radioenum: typeof RadioenumField;
  }
}

/** One of a few options, shown as radio buttons. */
export class RadioenumField extends TarvoField {
  static override listText?: ListText = getOptionText;

  override events(own?: DomEvents): DomEvents {
    return super.events({ 'click .btn-group .btn': this.onClick, ...own });
  }

  override format(value: unknown): unknown {
    return this.isInput ? value : getOptionText(value, this.def);
  }

  override onAfterRender(): void {
    super.onAfterRender();
    this.#markChosen();
  }

  onClick(event: JQuery.TriggeredEvent): void {
    // jQuery's `data` would turn a key like "1" into a number.
    const chosen: string = event.currentTarget.dataset.value;
    this.model.set(this.name, chosen, { disableRenderForContext: this.def.isRadio && this.view });
    this.#markChosen();
  }

  #markChosen(): void {
    const chosen = String(this.model.get(this.name) ?? '');
    for (const button of this.$('.btn-group .btn')) {
      const isChosen = button.dataset.value === chosen;
      $(button).toggleClass('active', isChosen).attr('aria-pressed', String(isChosen));
    }
  }
}
