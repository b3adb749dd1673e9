import { isString, map, uniq, uniqBy } from 'lodash-es';
import { app } from '../../../framework/app';
import type { Attributes } from '../../../framework/records/model';
import { isDocument, OWNERS } from '../../../framework/records/parts';
import type { TarvoBean } from '../../../framework/records/tarvo-bean';
import { membersOf } from '../../../framework/utils/members';
import { readText } from '../../sql/column-values';
import { type Pair, selectPartners } from '../../sql/link-statements';
import type { Link } from '../../sql/links';
import { buildSqlSelectManyRelated } from '../../sql/list-statements';
import type { LogRow, RecordReference } from '../../sql/log-row';
import type { OfflineModel } from '../../sql/offline-model';
import { NO_LIMIT } from '../../sql/statement';
import type { StorageSession } from '../storage-session';

/** The quote or deal that a record belongs to, or the record itself. */
export async function findTop(session: StorageSession, module: string, id: string): Promise<RecordReference> {
  const owner = await findOwner(session, module, id);
  return owner ? findTop(session, owner.module, owner.id) : { module, id };
}

/** The record that adds up a given one, if there is one. */
export async function findOwner(
  session: StorageSession,
  module: string,
  id: string,
): Promise<RecordReference | undefined> {
  const owner = OWNERS[module];
  const [ownerId] = owner ? await readPartners(session, [module, owner], id) : [];
  return owner && ownerId ? { module: owner, id: ownerId } : undefined;
}

/** The ids of all records that add up what these changes are about, now or before. */
export async function findOwners(session: StorageSession, changes: LogRow[]): Promise<Set<string>> {
  const ofParts = changes.filter(({ _tx_bean_module }) => OWNERS[_tx_bean_module]);
  // A change can move a part from one record to another.
  const formers = ofParts.flatMap((row) => [
    row._tx_related_id,
    ...Object.values(row._tx_updated_fields ?? {}).map((change) => membersOf(change).before),
  ]);
  const owners = new Set(formers.filter(isString));
  let parts = ofParts.map((row) => ({ module: row._tx_bean_module, id: row._tx_bean_id }));
  while (parts.length) {
    parts = await readOwners(session, uniqBy(parts, 'id'));
    for (const { id } of parts) owners.add(id);
  }
  return owners;
}

/** Reads the owners of all parts together, because the database takes a moment for each call. */
async function readOwners(session: StorageSession, parts: RecordReference[]): Promise<RecordReference[]> {
  const reads = parts.flatMap(({ module, id }) => {
    const owner = OWNERS[module];
    const link = session.model.links(module).find(({ relatedModule }) => relatedModule === owner);
    return owner && link ? { owner, select: selectPartners(link, id) } : [];
  });
  const answers = reads.length ? await session.read(map(reads, 'select')) : [];
  return reads.flatMap(({ owner }, index) =>
    (answers[index] ?? []).map((row) => ({ module: owner, id: readText(row, 'id') })),
  );
}

/** Of two linked records, the one that the other adds up. Most links have none. */
export function findLinkedPart(
  { module, relatedModule }: Link,
  { id, relatedId }: Pair,
): [] | [RecordReference] {
  if (OWNERS[relatedModule] === module) return [{ module: relatedModule, id: relatedId }];
  return OWNERS[module] === relatedModule ? [{ module, id }] : [];
}

/** The records that add up a given one: its quote, or its deals. */
export async function listTops(
  session: StorageSession,
  record: RecordReference,
  names: unknown[],
): Promise<RecordReference[]> {
  const isOfDocument = isDocument(OWNERS[record.module] ?? record.module);
  return isOfDocument
    ? [await findTop(session, record.module, record.id)]
    : listDeals(session, record, names);
}

/** A deal, or those of a line item. `names` can have the ids of deals that a change moves it from or to, among other values. */
export async function listDeals(
  session: StorageSession,
  { module, id }: RecordReference,
  names: unknown[],
): Promise<RecordReference[]> {
  if (findPartLink(session.model, module)) return [{ module, id }];
  const owner = OWNERS[module];
  const table = owner && !isDocument(owner) && session.model.table(owner);
  if (!table) return [];
  const top = await findTop(session, module, id);
  const texts = names.filter((name) => typeof name === 'string');
  const found = (await session.read(table.select(uniq([top.id, ...texts])))).flat();
  return found.map((row) => ({ module: owner, id: readText(row, 'id') }));
}

/** The ids of a record and of everything that belongs to it. */
export async function listParts(session: StorageSession, module: string, id: string): Promise<string[]> {
  const ids = [id];
  for (const part of Object.keys(OWNERS).filter((name) => OWNERS[name] === module)) {
    for (const partId of await readPartners(session, [module, part], id)) {
      ids.push(...(await listParts(session, part, partId)));
    }
  }
  return ids;
}

/** The link of a deal to its line items. Documents have collection fields for their parts. */
export function findPartLink(model: OfflineModel, module: string): Link | undefined {
  if (isDocument(module)) return undefined;
  return model.links(module).find(({ relatedModule }) => OWNERS[relatedModule] === module);
}

/** The record with the given parts, for formulas. They take the loaded records for all only if their owner is new. */
export function createOwner(
  { module, name }: Link,
  { id, ...values }: Attributes,
  parts: Attributes[],
): TarvoBean {
  const record = Object.assign(app.data.createBean(module, values), { newId: id });
  record.getRelatedCollection(name).add(parts);
  return record;
}

/** The records behind such a link. */
export async function readParts(session: StorageSession, link: Link, id: string): Promise<Attributes[]> {
  const subject = session.subject(link.relatedModule);
  const [rows = []] = await session.read([
    buildSqlSelectManyRelated(subject, link, id, { max_num: NO_LIMIT }),
  ]);
  return rows.map((row) => subject.table.toRecord(row, true));
}

async function readPartners(
  session: StorageSession,
  [module, relatedModule]: [string, string],
  id: string,
): Promise<string[]> {
  const link = session.model.links(module).find((each) => each.relatedModule === relatedModule);
  const [partners = []] = link ? await session.read([selectPartners(link, id)]) : [];
  return partners.map((row) => readText(row, 'id'));
}
