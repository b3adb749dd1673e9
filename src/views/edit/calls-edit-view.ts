import { EditView } from './edit-view';

/** What is known of a call that took place. */
interface CallValues {
  date_start?: string;
  duration_hours: string;
  duration_minutes: string;
  [field: string]: string | undefined;
}

const MINUTE = 60 * 1000;

/** The form for calls, which can start with a call that was made from the app. */
export class CallsEditView extends EditView {
  setCallData({ date_start, duration_hours, duration_minutes, ...values }: CallValues): void {
    const minutes = Number(duration_hours) * 60 + Number(duration_minutes);
    const start = date_start ? Date.parse(date_start) : Date.now();
    this.model?.set({
      ...values,
      date_start: new Date(start).toISOString(),
      date_end: new Date(start + minutes * MINUTE).toISOString(),
      duration_hours: Math.floor(minutes / 60),
      duration_minutes: Math.floor(minutes % 60),
    });
  }
}
