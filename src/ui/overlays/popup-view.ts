import $ from 'jquery';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { Context } from '../../framework/records/context';
import { holdFocus } from '../keep-focus';
import { StaticView } from '../static-view';
import type { TarvoViewOptions } from '../tarvo-view';

export interface PopupOptions extends TarvoViewOptions {
  title?: string;
  message?: string;
  onCancel?: () => void;
}

/**
 * A box over the screen that needs an answer. It appears as soon as it is created. It is a modal dialog of the
 * browser, which traps the focus and closes on Escape.
 */
export class PopupView extends StaticView {
  declare options: PopupOptions;
  declare el: HTMLDialogElement;
  override tagName = 'dialog';
  override className = 'popup';
  readonly #$host = $('#actionsheet-overlay');
  readonly #returnFocus = holdFocus();

  override initialize(options: PopupOptions): void {
    super.initialize(options);
    const { title, message } = options;
    this.el.ariaLabel = title || message || app.lang.get('LBL_SELECT_ACTION_LABEL');
    // Screen readers read the title, then the message, and then the button with the focus.
    if (title && message) this.el.setAttribute('aria-describedby', `${this.cid}-message`);
    // The box itself has the focus if none of its buttons should.
    this.el.tabIndex = -1;
    this.render();
    this.#$host.removeClass('hide').append(this.el);
    this.el.showModal();
    app.activeComponents.add(this);
  }

  /** The box is independent of the records of the screen below. */
  override initViewContext(): Context {
    return new Context();
  }

  override events(own: DomEvents = {}): DomEvents {
    return super.events({ cancel: this.onCancel, 'click .cancel': this.onCancel, ...own });
  }

  onCancel(): void {
    this.dispose();
    this.options.onCancel?.();
  }

  /** Called when the screen changes or the user presses the device's Back button. */
  onClose(): void {
    this.onCancel();
  }

  protected override _dispose(): void {
    this.el.close();
    this.#returnFocus();
    app.activeComponents.remove(this);
    super._dispose();
    this.#$host.toggleClass('hide', this.#$host.is(':empty'));
  }
}
