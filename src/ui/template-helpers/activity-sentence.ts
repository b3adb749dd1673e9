import { app } from '../../framework/app';
import { fillPlaceholders } from '../../framework/language/fill-placeholders';
import { escapeHtml } from '../../framework/utils';
import { membersOf } from '../../framework/utils/members';

/** A record that a user has changed or mentioned. */
export interface RecordReference {
  module: string;
  id: string;
  name: string;
}

/** Reads a record from the server's answer, if there is one. */
export function readReference(value: unknown): RecordReference | undefined {
  const { module, id, name } = membersOf(value);
  return module ? { module: String(module), id: String(id ?? ''), name: String(name ?? '') } : undefined;
}

/** The modules whose records can be opened from an activity. */
export function getLinkedModules(): string[] {
  return [...app.metadata.getModuleNames({ filter: 'visible' }), 'Users'];
}

/** Returns the sentence for an activity as markup. The values must be markup, too. */
export function writeSentence(type: string, values: Record<string, string>): string {
  return fillPlaceholders(escapeHtml(app.lang.get(`LBL_ACTIVITY_${type.toUpperCase()}`)), values);
}
