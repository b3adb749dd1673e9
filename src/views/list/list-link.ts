import { canUnlinkRelated } from '../../framework/access/record-abilities';
import { app } from '../../framework/app';
import type { FieldDefinition, Relationship } from '../../framework/metadata/metadata-types';
import type { Context } from '../../framework/records/context';
import type { TarvoBean } from '../../framework/records/tarvo-bean';

/** The link to the related records in a list. */
interface ListLink {
  relationship: Relationship | null;
  relateFields: FieldDefinition[];
  /** The user can unlink records without deleting them. */
  unlinkVisible: boolean;
}

/** Describes the link of a list of related records. Undefined for a list of all records. */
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
 * The link to use when opening a record of the list. Archived e-mails are mixed with other e-mails. One without a
 * parent record is opened without a link.
 */
export function getRouteLink(context: Context, record: TarvoBean): string | undefined {
  const link = context.get('link')?.replace('archived_emails', 'emails');
  const isAlone = link === 'emails' && !record.get('parent_id') && record.link?.bean.id;
  return isAlone ? undefined : link;
}
