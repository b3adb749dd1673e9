import { differenceBy, isPlainObject, mapValues, pick } from 'lodash-es';
import { hasMoreRecords, type Offset } from '../records/offsets';
import { listOf, membersOf, recordsOf } from '../utils/members';
import { HttpError } from './http-error';
import type { RequestCallbacks } from './record-requests';

/** A collection field in an answer, and the record that it belongs to. */
interface OpenField {
  record: Record<string, unknown>;
  name: string;
}

/** Requests the records of a collection field from the given offsets on. */
type ReadPage = (path: { id: string; field: string }, offset: Offset, module?: string) => Promise<unknown>;

type Check = (error: unknown) => boolean;

/**
 * Which errors make the request fail if the rest can't be loaded. Nobody must take the first guests of a meeting for all
 * of them. For a list, the caller asks again later if the connection was lost. A change was made in any case.
 */
const FATAL = {
  record: (error: unknown) => !isOutOfReach(error),
  list: isConnectionLost,
  change: () => false,
};

/**
 * The server's answer for a record only has the first records of its collection fields, such as its comments. Loads the
 * others too before the caller gets the answer. Without a kind, only does so for the newer version in the refusal of a
 * change, which the caller compares with the user's.
 */
export function withWholeCollections(
  callbacks: RequestCallbacks,
  readPage: ReadPage,
  kind?: keyof typeof FATAL,
): RequestCallbacks {
  let loading: Promise<void> | undefined;
  const complete = (found: unknown[], request: { aborted?: boolean }, isFatal: Check, goOn: () => void) => {
    const open = found.map(membersOf).flatMap(listOpenFields);
    if (!open.length) {
      goOn();
      return;
    }
    const readWanted: ReadPage = async (...page) => {
      // The user has left the screen, so nobody needs the others.
      if (request.aborted) throw new HttpError(request, 'abort', 'abort');
      return readPage(...page).catch((error) => {
        if (isFatal(error)) throw error;
      });
    };
    loading = Promise.all(open.map((field) => loadRest(field, readWanted))).then(goOn, (error) =>
      callbacks.error?.(error),
    );
  };
  return {
    ...callbacks,
    success(answer, request) {
      // An answer about a link contains both records.
      const found = kind ? [answer, membersOf(answer).related_record, ...recordsOf(answer)] : [];
      complete(found, request, FATAL[kind ?? 'change'], () => callbacks.success?.(answer, request));
    },
    error(error) {
      complete([error.newerRecord], error.request, FATAL.record, () => callbacks.error?.(error));
    },
    complete(request) {
      if (loading) loading.finally(() => callbacks.complete?.(request));
      else callbacks.complete?.(request);
    },
  };
}

/**
 * Removes the collection fields of which the answer to a change only has the first records. The caller's own values are
 * more complete, and contain a comment just written.
 */
export function dropOpenFields(answer: unknown): unknown {
  const { record: owner, related_record } = membersOf(answer);
  // An answer about a link contains both records.
  for (const record of [answer, owner, related_record].map(membersOf)) {
    for (const name of Object.keys(record)) {
      if (listOpenFields(pick(record, ['id', name])).length) delete record[name];
    }
  }
  return answer;
}

/** Also finds the fields of the records inside, such as the line items in the groups of a quote. */
function listOpenFields(record: OpenField['record']): OpenField[] {
  const names = record.id ? Object.keys(record) : [];
  return names.flatMap((name) => {
    const inner = recordsOf(record[name]).flatMap(listOpenFields);
    return getRest(record[name]) ? [{ record, name }, ...inner] : inner;
  });
}

/** Whether a page has all records of a collection field, as far as the server says. */
export function hasAllRecords(page: unknown): boolean {
  return !getRest(page);
}

/** The offsets, by link, of the records that a page leaves out. */
function getRest(page: unknown): Offset | undefined {
  const { records, next_offset } = membersOf(page);
  if (!Array.isArray(records) || !isPlainObject(next_offset)) return undefined;
  const offset = mapValues(membersOf(next_offset), Number);
  return hasMoreRecords(offset) ? offset : undefined;
}

/** Only the rest can't be read. The caller must not take this for an answer about the record itself. */
function isOutOfReach(error: unknown): boolean {
  return error instanceof HttpError && error.isOutOfReach;
}

function isConnectionLost(error: unknown): boolean {
  return error instanceof HttpError && error.status === 0 && error.textStatus !== 'timeout';
}

async function loadRest({ record, name }: OpenField, readPage: ReadPage): Promise<void> {
  const path = { id: String(record.id), field: name };
  const module = record._module ? String(record._module) : undefined;
  for (let offset = getRest(record[name]); offset; offset = getRest(record[name])) {
    const page = await readPage(path, offset, module);
    const known = listOf(membersOf(record[name]).records);
    // If somebody adds a record meanwhile, the next page starts with known ones.
    const added = differenceBy(listOf(membersOf(page).records), known, 'id');
    if (!added.length) return;
    await Promise.all(added.flatMap(listOpenFields).map((inner) => loadRest(inner, readPage)));
    record[name] = { ...membersOf(page), records: [...known, ...added] };
  }
}
