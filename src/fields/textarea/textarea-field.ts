import type { DomEvents } from '../../framework/components/element-owner';
import { TarvoField } from '../base/tarvo-field';
import { type ListText, toPlainText } from '../list-text';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    textarea: typeof TextareaField;
  }
}

/** A multi-line text. A record's screen shows the first lines of a long text, and the rest after a tap. */
export class TextareaField extends TarvoField {
  static override listText?: ListText = toPlainText;
  override fieldTag = 'textarea';

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .field-detail--textarea': this.toggleTextarea,
      'input textarea': this.#fit,
      ...own,
    });
  }

  override onAfterRender(): void {
    super.onAfterRender();
    const text = this.el.querySelector('.field-text');
    if (text) new ResizeObserver(() => this.#offerRest(text)).observe(text);
    this.#fit();
  }

  /** Some web views can't grow an input with its text. */
  #fit(): void {
    this.$('.textarea__room').text(`${this.$('textarea').val()}\n`);
  }

  #offerRest(text: Element): void {
    // Removing the text counts as a change of its size.
    if (!this.disposed) this.$('.field-text__more').prop('hidden', !this.hasMore(text));
  }

  /** Whether the text is longer than the visible part. */
  protected hasMore(text: Element): boolean {
    return text.scrollHeight - text.clientHeight >= 2;
  }

  toggleTextarea(): void {
    this.$('.field-detail--textarea').toggleClass('field-detail--expanded');
  }
}
