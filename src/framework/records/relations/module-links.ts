import { app } from '../../app';
import type { FieldDefinition, FieldDefinitions, Relationship } from '../../metadata/metadata-types';
import { membersOf } from '../../utils/members';
import type { Attributes } from '../model';

/** The module at the other end of a link. False if the module or link is unknown. */
export function getRelatedModule(module: string, link: string): string | false {
  const field = getFields(module)[link];
  if (!field) return false;
  if (field.module) return field.module;
  const relationship = getRelationshipOf(field);
  if (!relationship) return false;
  return module === relationship.rhs_module ? relationship.lhs_module : relationship.rhs_module;
}

/** The relationship of a link. */
export function getRelationship(module: string, link: string): Relationship | null | undefined {
  const field = getFields(module)[link];
  return field && getRelationshipOf(field);
}

/** Whether a record of the module can have several records at the other end of the link. */
export function canHaveMany(module: string, link: string): boolean {
  const field = getFields(module)[link];
  if (!field) return false;
  if (field.link_type) return field.link_type === 'many';
  const relationship = getRelationshipOf(field);
  if (!relationship) return false;
  // The type is, for example, "one-to-many": first the left side, then the right.
  const [left, , right] = (relationship.relationship_type ?? '').split('-');
  if (field.side) return (field.side === 'left' ? left : right) === 'many';
  const { lhs_module, rhs_module } = relationship;
  if (lhs_module === rhs_module) return left === 'many' || right === 'many';
  return (module === rhs_module ? left : right) === 'many';
}

/** The related module's link back to this module. */
export function getOppositeLink(module: string, link: string): string | false {
  const relationship = getFields(module)[link]?.relationship;
  const relatedModule = getRelatedModule(module, link);
  if (!relationship || !relatedModule) return false;
  const fields = Object.values(getFields(relatedModule));
  const ends = fields.filter((field) => field.type === 'link' && field.relationship === relationship);
  // Both ends can be in the same module, for example for people and their managers.
  const opposite = ends.find(({ name }) => relatedModule !== module || name !== link) ?? ends[0];
  return opposite?.name ?? false;
}

/** Fields of the related module that show a value of the record at this end of the link. */
export function getRelateFields(module: string, link: string): FieldDefinition[] {
  if (!getFields(module)[link]) {
    app.logger.error(
      `Tried to get the relate fields of the link ${link} of ${module}, ` +
        'but no fields have been found. Please fix your metadata.',
    );
    return [];
  }
  const relatedModule = getRelatedModule(module, link);
  const opposite = getOppositeLink(module, link);
  if (!relatedModule || !opposite) return [];
  const fields = Object.values(getFields(relatedModule));
  return fields.filter((field) => field.type === 'relate' && field.link === opposite);
}

/** Fields of the module whose values are stored in the relationship, such as a contact's role. */
export function getRelationFields(module: string, link: string): string[] | false {
  const fields = app.metadata.getModule(module, 'fields');
  if (!fields) return false;
  return Object.values(fields).flatMap((field) =>
    field.link === link && field.rname_link ? field.name : [],
  );
}

/** An older form of the same: the fields that the link itself lists for the relationship's values. */
export function getRelationshipFields(module: string, link: string): string[] | null {
  const field = getFields(module)[link];
  if (!field) return null;
  app.logger.warn(
    'DataManager#getRelationshipFields is deprecated since 7.10. It will be removed in a future release. ' +
      'Please use DataManager#getRelationFields instead',
  );
  const relatedModule = getRelatedModule(module, link);
  if (!field.rel_fields || !relatedModule) return null;
  const opposite = getOppositeLink(module, link);
  const info = Object.values(getFields(relatedModule)).find(
    (related) => related.link === opposite && related.link_type === 'relationship_info',
  );
  const columns = Object.entries(info?.relationship_fields ?? {});
  const found = columns.flatMap(([column, name]) => (column in membersOf(field.rel_fields) ? name : []));
  return found.length ? found : null;
}

/** The field with the name of the record whose id is in the given field. */
export function getRelatedNameField(module: string, idField: string): FieldDefinition | undefined {
  const fields = Object.values(getFields(module));
  return fields.find((field) => field.id_name === idField && field.name !== idField);
}

/** The fields in which a record names another one: its id, and its name. */
export function listFieldsNaming(module: string, values: Attributes, id: string): string[] {
  const idFields = Object.keys(values).filter((name) => name !== 'id' && values[name] === id);
  return idFields.flatMap((name) => [name, getRelatedNameField(module, name)?.name ?? []].flat());
}

function getFields(module: string): FieldDefinitions {
  return app.metadata.getModule(module, 'fields') ?? {};
}

function getRelationshipOf(field: FieldDefinition): Relationship | null | undefined {
  return field.relationship ? app.metadata.getRelationship(field.relationship) : undefined;
}
