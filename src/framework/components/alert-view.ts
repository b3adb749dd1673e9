import type { AlertLevel, AlertOptions } from './alert-manager';
import template from './alert-view.hbs';
import { Component, type ComponentOptions } from './component';
import { render } from './template-registry';

/** One alert: a heading and its messages. */
export class AlertView extends Component {
  declare options: ComponentOptions & AlertOptions;
  /** The key under which the alert manager keeps the alert. */
  key = '';
  /** The level at which it was shown last. */
  level: AlertLevel = 'info';
  /** Number of screens that were loaded since the alert appeared. */
  viewCounter = 0;
  timerId?: ReturnType<typeof setTimeout>;

  protected override _render(): void {
    this.$el.html(render(template, this.options));
  }

  protected override _dispose(): void {
    clearTimeout(this.timerId);
    super._dispose();
  }
}
