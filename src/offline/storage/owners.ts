import { readText } from '../sql/column-values';
import { selectPartners } from '../sql/link-statements';
import type { RecordReference } from '../sql/log-row';
import type { StorageSession } from './storage-session';

/** Records that are only useful with another record, by module, and the module of that record. */
export const OWNERS: Record<string, string> = {
  EmailParticipants: 'Emails',
  ProductBundles: 'Quotes',
  Products: 'ProductBundles',
  ProductBundleNotes: 'ProductBundles',
};

/** The quote that a record belongs to, or the record itself. */
export async function findTop(session: StorageSession, module: string, id: string): Promise<RecordReference> {
  const owner = OWNERS[module];
  const [ownerId] = owner ? await readPartners(session, [module, owner], id) : [];
  return owner && ownerId ? findTop(session, owner, ownerId) : { module, id };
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

async function readPartners(
  session: StorageSession,
  [module, relatedModule]: [string, string],
  id: string,
): Promise<string[]> {
  const link = session.model.links(module).find((each) => each.relatedModule === relatedModule);
  const [partners = []] = link ? await session.read([selectPartners(link, id)]) : [];
  return partners.map((row) => readText(row, 'id'));
}
