import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { Context } from '../../framework/records/context';
import { TarvoField } from '../base/tarvo-field';
import { type ListText, toPlainText } from '../list-text';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    textarea: typeof TextareaField;
  }
}

/**
 * A multi-line text. On a form, a tap opens it on a separate screen. A record's screen shows the first lines of a long
 * text, and the rest after a tap.
 */
export class TextareaField extends TarvoField {
  static override listText?: ListText = toPlainText;
  override fieldTag = 'textarea';

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .field--textarea': this.onClick,
      'click .field-detail--textarea': this.toggleTextarea,
      ...own,
    });
  }

  override onAfterRender(): void {
    super.onAfterRender();
    const text = this.el.querySelector('.field-detail--textarea .field-text');
    if (text) new ResizeObserver(() => this.#offerRest(text)).observe(text);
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

  /** Opens the text on a separate screen, to edit or only to read it. */
  async onClick(): Promise<void> {
    const { model: parentModel, name: fieldName, label: title } = this;
    const text = String(parentModel.get(fieldName) ?? '');
    const isReadOnly = this.isDisabled() || this.action === 'detail';
    if (isReadOnly && !text) return;
    const view = await app.areas.loadViewForUser('textarea-edit');
    if (!view || this.disposed) return;
    const buttons = isReadOnly
      ? { cancelLabel: 'LBL_MOBILE_CLOSE' }
      : { save: true, saveLabel: 'LBL_DONE_BUTTON_LABEL' };
    const [screen] = app.controller.loadScreen({
      view,
      context: new Context({ parentModel, fieldName, isReadOnly }),
      isDynamic: true,
      headerConfig: { title, cancel: true, ...buttons },
    });
    if (screen instanceof view) screen.setValue(text);
  }
}
