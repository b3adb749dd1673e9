import { AlertView } from '../../framework/components/alert-view';

/** An alert that a tap takes away. */
export class DismissibleAlertView extends AlertView {}
