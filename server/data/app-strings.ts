import type { Texts } from '../module-definition.ts';
import { texts } from '../modules/texts.ts';

/** Texts that the client takes from the server's label file. */
export const appStrings: Record<string, Texts> = {
  LBL_SAVING: texts('Saving', 'Wird gespeichert'),
  LBL_SAVED: texts('Saved', 'Gespeichert'),
};
