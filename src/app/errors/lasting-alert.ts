import { app } from '../../framework/app';
import type { AlertOptions } from '../../framework/components/alert-manager';

/** In milliseconds. Several screens can open at once, for example when a link waits for a save. */
const READING_TIME = 5000;

/**
 * Tells the user what has happened to their data in the background. The app says this only once, so the alert stays
 * when others are dismissed, for example by a failed request.
 */
export function showLastingAlert(
  key: string,
  { messages, link }: Pick<AlertOptions, 'messages' | 'link'>,
): void {
  app.alert.show(key, {
    level: 'warning',
    messages,
    link,
    autoClose: false,
    closeable: true,
    preventDismissAll: true,
    readingTime: READING_TIME,
  });
}
