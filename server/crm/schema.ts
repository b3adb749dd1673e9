import { ApiError } from '../http/api-error.ts';
import type { ModuleDefinition, SampleField, SampleRelationship } from '../module-definition.ts';

/** A link field with its relationship, from the perspective of the records that have the field. */
export interface Link {
  name: string;
  relationship: SampleRelationship;
  /** Whether the relationship is stored as pairs, not in a field of the right-hand record. */
  isPaired: boolean;
  /** The side of the relationship for the records that have this link. */
  side: 'lhs' | 'rhs';
  relatedModule: string;
  /** The field that holds the id of the related record, or of the main one of several. */
  idField: string | undefined;
}

export interface ModuleSchema {
  name: string;
  definition: ModuleDefinition;
  fields: Map<string, SampleField>;
  links: Map<string, Link>;
  /** The fields that were added while the server is running. All screens of a record show them. */
  addedFields: string[];
}

/** The modules with their fields, and the relationships between them. */
export class Schema {
  readonly modules = new Map<string, ModuleSchema>();
  readonly relationships: SampleRelationship[];

  constructor(definitions: ModuleDefinition[], relationships: SampleRelationship[]) {
    this.relationships = relationships;
    for (const definition of definitions) {
      const fields = new Map(Object.entries(definition.fields));
      const links = new Map<string, Link>();
      for (const [name, field] of fields) {
        const relationship = relationships.find((candidate) => candidate.name === field.relationship);
        if (field.type === 'link' && relationship) {
          links.set(name, describeLink(definition, name, field, relationship));
        }
      }
      this.modules.set(definition.name, {
        name: definition.name,
        definition,
        fields,
        links,
        addedFields: [],
      });
    }
  }

  /** Adds a field to a module while the server is running. */
  addField(module: string, name: string, field: SampleField): void {
    const { fields, addedFields } = this.module(module);
    fields.set(name, field);
    addedFields.push(name);
  }

  changeField(module: string, name: string, changes: Partial<SampleField>): void {
    const { fields } = this.module(module);
    const field = fields.get(name);
    if (!field) throw new ApiError('not_found', `${module} have no field ${name}`);
    fields.set(name, { ...field, ...changes });
  }

  removeField(module: string, name: string): void {
    const { fields, links } = this.module(module);
    fields.delete(name);
    links.delete(name);
  }

  /** Removes a module, and the fields of others that lead to it. */
  removeModule(name: string): void {
    this.modules.delete(this.module(name).name);
    for (const module of this.modules.values()) {
      for (const [field, definition] of module.fields)
        if (definition.module === name) this.removeField(module.name, field);
    }
  }

  module(name: string): ModuleSchema {
    const module = this.modules.get(name);
    if (!module) throw new ApiError('not_found', `There is no module ${name}`);
    return module;
  }

  link(moduleName: string, name: string): Link {
    const link = this.module(moduleName).links.get(name);
    if (!link) throw new ApiError('not_found', `${moduleName} have no link ${name}`);
    return link;
  }

  /** The links whose records a collection field contains. */
  collectionLinks(moduleName: string, name: string): Link[] {
    const field = this.module(moduleName).fields.get(name);
    if (field?.type !== 'collection') {
      throw new ApiError('not_found', `${moduleName} have no collection ${name}`);
    }
    const links = [field.links ?? []].flat();
    return links.map((link) => this.link(moduleName, typeof link === 'string' ? link : link.name));
  }

  /** The opposite link on the related records, if they have one. Partners who are equals have the same link. */
  opposite(link: Link): Link | undefined {
    const links = [...(this.modules.get(link.relatedModule)?.links.values() ?? [])];
    const both = links.filter((other) => other.relationship === link.relationship);
    const isMutual = this.isMutual(link.relationship);
    return both.find((other) => isMutual || other.side !== link.side);
  }

  /** Whether both partners are equals, and show each other in the same field. */
  isMutual({ name, relationship_type, lhs_module, rhs_module }: SampleRelationship): boolean {
    if (relationship_type !== 'one-to-one' || lhs_module !== rhs_module) return false;
    const links = [...(this.modules.get(lhs_module ?? '')?.links.values() ?? [])];
    return links.filter(({ relationship }) => relationship.name === name).length === 1;
  }
}

function describeLink(
  { name: module, fields }: ModuleDefinition,
  name: string,
  field: SampleField,
  relationship: SampleRelationship,
): Link {
  const side = findSide(module, field, relationship);
  return {
    name,
    relationship,
    isPaired: Boolean(relationship.join_table),
    side,
    relatedModule: side === 'lhs' ? relationship.rhs_module : relationship.lhs_module,
    idField: Object.values(fields).find((other) => other.type === 'relate' && other.link === name)?.id_name,
  };
}

/** If both sides are the same module, the link decides: records with a single partner are on the right by default. */
function findSide(module: string, field: SampleField, relationship: SampleRelationship): Link['side'] {
  if (relationship.lhs_module !== relationship.rhs_module) {
    return relationship.lhs_module === module ? 'lhs' : 'rhs';
  }
  const { side = field.link_type === 'one' ? 'right' : 'left' } = field;
  return side === 'right' ? 'rhs' : 'lhs';
}
