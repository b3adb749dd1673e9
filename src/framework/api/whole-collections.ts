import { isPlainObject, mapValues } from 'lodash-es';
import { hasMoreRecords, type Offset } from '../records/offsets';
import { listOf, membersOf, recordsOf } from '../utils/members';
import type { RequestCallbacks } from './record-requests';

/** A collection field in an answer, and the record that it belongs to. */
interface OpenField {
  record: Record<string, unknown>;
  name: string;
}

/** Requests the records of a collection field from the given offsets on. */
type ReadPage = (path: { id: string; field: string }, offset: Offset, module?: string) => Promise<unknown>;

/**
 * The server's answer for a record only has the first records of its collection fields, such as its comments. Loads the
 * others too before the caller gets the answer.
 */
export function withWholeCollections(
  callbacks: RequestCallbacks,
  readPage: ReadPage,
  includesLists: boolean,
): RequestCallbacks {
  let isLoading = false;
  return {
    ...callbacks,
    success(answer, request) {
      // An answer about a link contains both records.
      const found = [answer, membersOf(answer).related_record, ...(includesLists ? recordsOf(answer) : [])];
      const open = found.map(membersOf).flatMap(listOpenFields);
      if (!open.length) {
        callbacks.success?.(answer, request);
        return;
      }
      isLoading = true;
      Promise.all(open.map((field) => loadRest(field, readPage)))
        .then(() => callbacks.success?.(answer, request))
        .finally(() => callbacks.complete?.(request));
    },
    complete(request) {
      if (!isLoading) callbacks.complete?.(request);
    },
  };
}

/** Also finds the fields of the records inside, such as the line items in the groups of a quote. */
function listOpenFields(record: OpenField['record']): OpenField[] {
  const names = record.id ? Object.keys(record) : [];
  return names.flatMap((name) => {
    const inner = recordsOf(record[name]).flatMap(listOpenFields);
    return getRest(record[name]) ? [{ record, name }, ...inner] : inner;
  });
}

/** The offsets, by link, of the records that a page leaves out. */
function getRest(page: unknown): Offset | undefined {
  const { records, next_offset } = membersOf(page);
  if (!Array.isArray(records) || !isPlainObject(next_offset)) return undefined;
  const offset = mapValues(membersOf(next_offset), Number);
  return hasMoreRecords(offset) ? offset : undefined;
}

/** If a page can't be loaded, the answer keeps what it has. */
async function loadRest({ record, name }: OpenField, readPage: ReadPage): Promise<void> {
  const path = { id: String(record.id), field: name };
  const module = record._module ? String(record._module) : undefined;
  for (let offset = getRest(record[name]); offset; offset = getRest(record[name])) {
    const page = await readPage(path, offset, module).catch(() => undefined);
    const added = listOf(membersOf(page).records);
    if (!added.length) return;
    await Promise.all(added.flatMap(listOpenFields).map((inner) => loadRest(inner, readPage)));
    record[name] = { ...membersOf(page), records: [...listOf(membersOf(record[name]).records), ...added] };
  }
}
