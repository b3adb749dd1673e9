/** What the app did: the operation, and which records by module and id. Never their values, nor what was searched for. */
export interface Breadcrumb {
  label: string;
  [detail: string]: unknown;
}

type Listener = (crumb: Breadcrumb) => void;

let listener: Listener | undefined;

/** Notes a step of the trail that a report of a crash comes with. It goes nowhere while there are no such reports. */
export function addCrashReportBreadcrumb(label: string, details?: Record<string, unknown>): void {
  listener?.({ label, ...details });
}

/** Gives every step to a listener from now on; to nobody without one. */
export function followBreadcrumbs(newListener?: Listener): void {
  listener = newListener;
}
