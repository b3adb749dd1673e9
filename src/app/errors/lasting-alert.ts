import { find, map } from 'lodash-es';
import { app } from '../../framework/app';
import type { AlertOptions } from '../../framework/components/alert-manager';

/** In milliseconds. Several screens can open at once, for example when a link waits for a save. */
const READING_TIME = 5000;

/**
 * Tells the user what has happened to their data in the background. The app says this only once, so the alert stays
 * when others are dismissed, for example by a failed request.
 */
export function showLastingAlert(key: string, options: AlertOptions): void {
  app.alert.show(key, {
    level: 'warning',
    autoClose: false,
    closeable: true,
    preventDismissAll: true,
    readingTime: READING_TIME,
    ...options,
  });
}

/** What an exchange with the server has done to a record. */
interface News {
  id: string;
  /** Says it if it has happened only once. */
  sentence: string;
  /** Names the record in a list of several. */
  name: string;
}

/**
 * Tells the user of one more record to which the same has happened. After a long absence, there can be many in an exchange. So
 * one alert names them all, and stays until the user closes it. `heading` is the text above several names.
 */
export function addToLastingAlert(key: string, heading: string, one: News): void {
  const known = listNews(app.alert.get(key)?.options);
  if (find(known, { id: one.id })) return;
  const news = [...known, one];
  const texts = known.length ? { messages: heading, list: map(news, 'name') } : { messages: one.sentence };
  showLastingAlert(key, { ...texts, news, forceUpdate: true, readingTime: Infinity });
}

/** The next user must not read what has happened to the records of this one. Other alerts close by themselves. */
export function closeNews(): void {
  for (const { key, options } of app.alert.getAll().values())
    if (options.readingTime === Infinity) app.alert.dismiss(key);
}

function listNews({ news = [] }: AlertOptions = {}): News[] {
  return news as News[]; // only set above
}
