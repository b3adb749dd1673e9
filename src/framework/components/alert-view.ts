import type { AlertLevel, AlertOptions } from './alert-manager';
import { Component, type ComponentOptions } from './component';

/** One alert: a heading and its messages. */
export class AlertView extends Component {
  declare options: ComponentOptions & AlertOptions;
  key = '';
  level: AlertLevel = 'info';
  timerId?: ReturnType<typeof setTimeout>;
}
