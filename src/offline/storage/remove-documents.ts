import { groupBy, map, uniq } from 'lodash-es';
import { OWNERS } from '../../framework/records/parts';
import type { SqlStatement } from '../../plugins/platform-calls';
import { selectWithOwners } from '../sql/clean-up-statements';
import { readText } from '../sql/column-values';
import type { Link } from '../sql/links';
import type { RecordReference } from '../sql/log-row';
import { WaitingChanges } from './log/waiting-changes';
import { getCollectionFields } from './records/collection-fields';
import { removeRecords } from './records/remove-records';
import type { StorageSession } from './storage-session';

/** The module of the whole documents that a module's records belong to: quotes for their line items. */
export function getDocumentModule(module: string): string {
  const owner = OWNERS[module];
  return owner ? getDocumentModule(owner) : module;
}

/**
 * Removes whole documents until a module has the given number of records less. With a part of its line items, a quote would show
 * a wrong total. Parts whose document isn't stored come first, then the documents in the order of the statements. Documents with
 * waiting changes stay.
 */
export async function removeDocuments(
  session: StorageSession,
  module: string,
  surplus: number,
  order: SqlStatement[],
): Promise<void> {
  const top = getDocumentModule(module);
  const documents = await readDocuments(session, top);
  const waiting = await WaitingChanges.all(session);
  const whole = map((await session.read(order)).flat(), 'id').map(String);
  const incomplete = [...documents].filter(([, [first]]) => first?.module !== top).map(([id]) => id);
  const removed: RecordReference[] = [];
  let room = 0;
  for (const id of uniq([...incomplete, ...whole])) {
    if (room >= surplus) break;
    const records = documents.get(id) ?? [];
    const own = records.filter((record) => record.module === module);
    if (!own.length || records.some((record) => waiting.names(record.id))) continue;
    removed.push(...records);
    room += own.length;
  }
  const statements = map(groupBy(removed, 'module'), (records, name) =>
    removeRecords(session, name, map(records, 'id'), { keepsChildren: true }),
  );
  await session.write((await Promise.all(statements)).flat());
}

/** The records of each document by its id, the document itself first. If that isn't stored, its parts are on their own. */
async function readDocuments(session: StorageSession, top: string): Promise<Map<string, RecordReference[]>> {
  const modules = listModules(top).filter((module) => session.model.table(module));
  const answers = await session.read(
    modules.map((module) => selectWithOwners(module, findOwnerLink(session, module))),
  );
  const documents = new Map<string, RecordReference[]>();
  const topOf = new Map<string, string>();
  for (const [index, module] of modules.entries()) {
    for (const row of answers[index] ?? []) {
      const id = readText(row, 'id');
      const topId = topOf.get(readText(row, 'owner')) ?? id;
      topOf.set(id, topId);
      documents.set(topId, [...(documents.get(topId) ?? []), { module, id }]);
    }
  }
  return documents;
}

/** A module and those of its parts. Owners come before what they own. */
function listModules(module: string): string[] {
  const parts = Object.keys(OWNERS).filter((name) => OWNERS[name] === module);
  return [module, ...parts.flatMap(listModules)];
}

function findOwnerLink({ model }: StorageSession, module: string): Link | undefined {
  const owner = OWNERS[module] ?? '';
  const collected = getCollectionFields(model, owner).flatMap(({ links }) => links);
  return [...collected, ...model.links(owner)].find(({ relatedModule }) => relatedModule === module);
}
