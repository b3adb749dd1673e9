import type { SqlRow, SqlStatement } from '../../../plugins/platform-calls';
import { readText } from '../../sql/column-values';
import { buildDeleteRelationship, buildSqlReplaceRelationship } from '../../sql/link-statements';
import type { TableLink } from '../../sql/links';
import type { OfflineModel } from '../../sql/offline-model';
import type { StorageSession } from '../storage-session';

/** A field that shows a partner which can't have a second one, and the partner's field for the record. */
export interface OnlyPartner {
  link: TableLink;
  column: string;
  module: string;
  holderColumn: string;
}

export function listOnlyPartners(model: OfflineModel, module: string): OnlyPartner[] {
  return model.links(module).flatMap((link) => {
    if (link.type !== 'table' || !link.isSingle.own || !link.isSingle.related) return [];
    const { own, related } = link.shownIn;
    return own && related
      ? [{ link, column: own.id, module: link.relatedModule, holderColumn: related.id }]
      : [];
  });
}

/** The record that has somebody's only partner. */
export async function findHolder(
  session: StorageSession,
  { module, holderColumn }: OnlyPartner,
  id: string,
): Promise<string> {
  const [[row = {}] = []] = await session.read(session.table(module).select([id]));
  return readText(row, holderColumn);
}

/**
 * Forms show a record's partner in a field, such as the account of a contact, but the link is stored in a table of its
 * own. Updates the links to match the fields.
 */
export function followRelatedFields(
  model: OfflineModel,
  module: string,
  row: SqlRow,
  stored?: SqlRow,
): SqlStatement[] {
  return model.links(module).flatMap((link) => {
    const column = link.type === 'table' && link.shownIn.own?.id;
    if (!column) return [];
    const [before, after] = [readText(stored ?? {}, column), readText(row, column)];
    if (before === after) return [];
    const id = readText(row, 'id');
    return [
      ...(before ? buildDeleteRelationship(model, link, { id, relatedId: before }, { shown: ['own'] }) : []),
      ...(after
        ? buildSqlReplaceRelationship(
            model,
            link,
            { id, relatedId: after },
            { shown: ['own'], isFirst: !stored },
          )
        : []),
    ];
  });
}
