/*
 * Renders an alert and closes it on a tap, giving the focus back to where it was. The level sets
 * the icon and, unless the options say otherwise, whether a tap closes the alert. While the focus
 * enters and leaves, the view remembers the last element outside it, which the click handler uses
 * after the alert manager has dismissed the alert.
 */
import { app } from '../../framework/app';
import type { AlertLevel, AlertOptions } from '../../framework/components/alert-manager';
import { AlertView } from '../../framework/components/alert-view';
import type { ComponentOptions } from '../../framework/components/component';
import type { DomEvents } from '../../framework/components/element-owner';
import { render } from '../../framework/components/template-registry';

export interface DismissibleAlertOptions extends ComponentOptions, AlertOptions {
  /** Whether a tap closes the alert. By default true for all but plain information. */
  closeable?: boolean;
  /** Name of the template. */
  tpl?: string;
}

const ICONS: Record<AlertLevel, string> = {
  success: 'icon icon-check-circle',
  info: 'icon icon-info-circle',
  warning: 'icon icon-exclamation-circle',
  error: 'icon icon-exclamation-circle',
  confirmation: 'icon icon-info-circle',
  load: 'overlay-spinner',
};

/** An alert that the user closes with a tap. */
export class DismissibleAlertView extends AlertView {
  declare options: DismissibleAlertOptions;
  /** What had the focus before the alert. */
  #former: unknown;

  override initialize(options: DismissibleAlertOptions): void {
    options.closeable ??= options.level !== 'info';
    super.initialize(options);
  }

  override events(own: DomEvents = {}): DomEvents {
    // Text that is meant for copying must be tappable without closing the alert, so then only the
    // close button counts.
    const target = this.options.isForCopying ? 'click .alert__close' : 'click';
    return super.events({ [target]: this.onClick, focusin: this.#noteFormer, ...own });
  }

  /**
   * Focus that moves between elements inside the alert is ignored, or the alert would later try to
   * focus a part of itself.
   */
  #noteFormer({ relatedTarget }: JQuery.FocusInEvent): void {
    if (!(relatedTarget instanceof Node && this.el.contains(relatedTarget))) this.#former = relatedTarget;
  }

  protected override _render(): void {
    const template = app.template.get(this.options.tpl ?? 'alert') ?? app.template.empty;
    this.$el.html(render(template, { ...this.options, level: this.level, iconClass: ICONS[this.level] }));
  }

  onClick(): void {
    const { closeable, onClosed } = this.options;
    if (!closeable) return;
    // This must be read before the alert is dismissed, because a removed element loses the focus.
    // If the user is typing elsewhere, the focus stays there.
    const hadFocus = this.el.contains(document.activeElement);
    app.alert.dismiss(this.key);
    if (hadFocus && this.#former instanceof HTMLElement) this.#former.focus();
    onClosed?.();
  }
}
