import type { AlertLevel, AlertOptions } from './alert-manager';
import template from './alert-view.hbs';
import { Component, type ComponentOptions } from './component';
import { render } from './template-registry';

/** An alert: a heading and its messages. */
export class AlertView extends Component {
  declare options: ComponentOptions & AlertOptions;
  /** The alert's key in the alert manager. */
  key = '';
  /** The level of the alert when it was last shown. */
  level: AlertLevel = 'info';
  /** Number of screens that have been loaded since the alert appeared. */
  viewCounter = 0;
  readonly shownAt = Date.now();
  timerId?: ReturnType<typeof setTimeout>;

  protected override _render(): void {
    this.$el.html(render(template, this.options));
  }

  protected override _dispose(): void {
    clearTimeout(this.timerId);
    super._dispose();
  }
}
