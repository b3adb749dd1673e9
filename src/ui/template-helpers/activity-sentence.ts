import { app } from '../../framework/app';
import { fillPlaceholders } from '../../framework/language/fill-placeholders';
import { escapeHtml } from '../../framework/utils';

/** A record that somebody has done something with, or has mentioned. */
export interface RecordReference {
  module: string;
  id: string;
  name: string;
}

/** The modules whose records the user can open from an activity. */
export function getLinkedModules(): string[] {
  return [...app.metadata.getModuleNames({ filter: 'visible' }), 'Users'];
}

/** What is said of an activity, as markup. The values have to be markup as well. */
export function writeSentence(type: string, values: Record<string, string>): string {
  return fillPlaceholders(escapeHtml(app.lang.get(`LBL_ACTIVITY_${type.toUpperCase()}`)), values);
}
