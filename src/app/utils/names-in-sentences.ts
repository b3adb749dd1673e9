import { compact } from 'lodash-es';
import { app } from '../../framework/app';
import { isolate } from '../../framework/language/isolate';
import type { Bean } from '../../framework/records/bean';
import { getRecordName } from '../../framework/records/record-names';
import { writeMentionsPlain } from './mentions';

/** Comments have no name, but a text in this field. */
const TEXT_FIELDS: Partial<Record<string, string>> = {
  CommentLog: 'entry',
  ProductBundleNotes: 'description',
};

/** How many records a question names. */
const NAMED = 5;

/** What a sentence calls a record: its name, or the text of a comment. */
export function nameInSentence(record: Bean): string {
  const field = TEXT_FIELDS[record.module];
  const name = field ? writeMentionsPlain(String(record.get(field) ?? '')) : getRecordName(record);
  return isolate(name) || app.lang.get('LBL_RECORD_UNNAMED');
}

/** Names the first records, each on its own line, and says how many more there are. */
export function nameSeveral(records: Bean[]): string {
  const count = records.length - NAMED;
  const rest = count > 0 && app.lang.get('LBL_EMAIL_MORE_RECIPIENTS', undefined, { count }).trim();
  return compact([...records.slice(0, NAMED).map(nameInSentence), rest]).join('\n');
}
