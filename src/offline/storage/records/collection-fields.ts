/*
 * Tells which collection fields a module has in storage and through which links their records
 * come. A field counts only if it is named here and the model defines it as a collection. The same
 * lookup, run over all modules, finds the lists to mark as incomplete when records are removed.
 */
import { uniq } from 'lodash-es';
import type { FieldDefinition } from '../../../framework/metadata/metadata-types';
import { getLinkNames } from '../../../framework/records/link-names';
import type { SqlStatement } from '../../../plugins/platform-calls';
import type { Link } from '../../sql/links';
import { NOT_WHOLE } from '../../sql/module-table';
import type { OfflineModel } from '../../sql/offline-model';
import { forIds, ident, marks } from '../../sql/statement';

/** The collection fields whose records are stored with a record, by module. */
const SUPPORTED: Record<string, string[]> = {
  Emails: ['to_collection', 'cc_collection', 'bcc_collection', 'from_collection'],
  Quotes: ['bundles'],
  ProductBundles: ['product_bundle_items'],
  Calls: ['invitees'],
  Meetings: ['invitees'],
};

const IN_EVERY_MODULE = ['commentlog'];

export interface CollectionField {
  field: FieldDefinition;
  links: Link[];
}

/** The stored collection fields of a module, with their stored links. */
export function getCollectionFields(model: OfflineModel, module: string): CollectionField[] {
  const fields = model.table(module)?.definition.fields ?? {};
  const names = uniq([...(SUPPORTED[module] ?? []), ...IN_EVERY_MODULE]);
  return names.flatMap((name) => {
    const field = fields[name];
    if (field?.type !== 'collection') return [];
    // A link that the model doesn't store is left out, so a field can have fewer links here than
    // in its definition, or none.
    return { field, links: getLinkNames(field.links).flatMap((link) => model.link(module, link) ?? []) };
  });
}

/** Records are removed to make room. The collection fields that have them are no longer complete. */
export function leaveLists(model: OfflineModel, module: string, ids: string[]): SqlStatement[] {
  const links = model.modules.flatMap((owner) =>
    getCollectionFields(model, owner).flatMap((field) => field.links),
  );
  return links
    .filter(({ relatedModule }) => relatedModule === module)
    .flatMap((link) =>
      forIds(ids, (some) => {
        // Finds the owners of the removed records. A link table has both ids in one row; otherwise
        // the removed record's own row has its owner's id. Either way, these rows must still exist
        // when the statement runs.
        const owners =
          link.type === 'table'
            ? `SELECT ${ident(link.columns.own)} FROM ${ident(link.table)} WHERE ${ident(link.columns.related)}`
            : `SELECT ${ident(link.columns.id)} FROM ${ident(module)} WHERE "id"`;
        const where = `"id" IN (${owners} IN (${marks(some)}))`;
        return { sql: `UPDATE ${ident(link.module)} SET ${NOT_WHOLE} WHERE ${where}`, params: some };
      }),
    );
}
