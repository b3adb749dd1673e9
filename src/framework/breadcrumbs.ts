/**
 * One user action: the operation, and the module and id of the records. Never contains field values or search terms.
 */
export interface Breadcrumb {
  label: string;
  [detail: string]: unknown;
}

type Listener = (crumb: Breadcrumb) => void;

let listener: Listener | undefined;

/** Adds a step to the trail that is sent with crash reports. Does nothing when crash reports are off. */
export function addCrashReportBreadcrumb(label: string, details?: Record<string, unknown>): void {
  listener?.({ label, ...details });
}

/** Sets the listener that gets all further steps. Without one, steps are dropped. */
export function followBreadcrumbs(newListener?: Listener): void {
  listener = newListener;
}
