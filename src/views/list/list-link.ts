import { canUnlinkRelated } from '../../framework/access/record-abilities';
import { app } from '../../framework/app';
import type { FieldDefinition, Relationship } from '../../framework/metadata/metadata-types';
import type { Context } from '../../framework/records/context';
import type { TarvoBean } from '../../framework/records/tarvo-bean';

/** The link behind which a list of related records is. */
interface ListLink {
  relationship: Relationship | null;
  relateFields: FieldDefinition[];
  /** Records can leave the list without being deleted. */
  unlinkVisible: boolean;
}

/** Finds out about the link of a list; nothing for one of all records. */
export function describeLink({ attributes }: Context): ListLink | undefined {
  const { link, parentModule } = attributes;
  if (!link || !parentModule) return undefined;
  const relateFields = app.data.getRelateFields(parentModule, link);
  const isRequired = relateFields.some((field) => field.required);
  return {
    relationship: app.relationshipUtils.getRelationship(parentModule, link) ?? null,
    relateFields,
    unlinkVisible: !isRequired && canUnlinkRelated(parentModule, link),
  };
}

/**
 * The link by which a record of the list is opened. Archived e-mails stand among the others; one that belongs to no
 * record is opened by itself.
 */
export function getRouteLink(context: Context, record: TarvoBean): string | undefined {
  const link = context.get('link')?.replace('archived_emails', 'emails');
  const isAlone = link === 'emails' && !record.get('parent_id') && record.link?.bean.id;
  return isAlone ? undefined : link;
}
