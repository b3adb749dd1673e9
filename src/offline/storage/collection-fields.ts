import { uniq } from 'lodash-es';
import type { FieldDefinition } from '../../framework/metadata/metadata-types';
import { getLinkNames } from '../../framework/records/link-names';
import type { Link } from '../sql/links';
import type { OfflineModel } from '../sql/offline-model';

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
    return { field, links: getLinkNames(field.links).flatMap((link) => model.link(module, link) ?? []) };
  });
}
