import { isObject } from '../http/api-request.ts';
import { fold } from './fold.ts';
import type { RecordStore, StoredRecord } from './record-store.ts';

/** The tags for the names in a record's list. Creates missing tags. */
export function enterTags(
  records: RecordStore,
  list: unknown,
): { id: string; name: string; name_lower: string }[] {
  const names = (Array.isArray(list) ? list : []).map((tag) =>
    String((isObject(tag) ? tag.name : tag) ?? '').trim(),
  );
  return names.filter(Boolean).map((name) => {
    const known = [...records.all('Tags')].find((tag) => fold(String(tag.name)) === fold(name));
    const tag: StoredRecord = known ?? records.create('Tags');
    tag.name ??= name;
    return { id: tag.id, name: String(tag.name), name_lower: String(tag.name).toLowerCase() };
  });
}
