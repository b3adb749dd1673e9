import type { FieldDefinition, Metadata } from '../../framework/metadata/metadata-types';
import { describeLink, type Link } from './links';
import { ModuleTable, type ModuleTableOptions } from './module-table';
import { getOfflineModuleSearchFields } from './search-fields';

export interface OfflineModelOptions {
  /** Modules that are never stored. */
  exclude: string[];
  optionsOf?(module: string): ModuleTableOptions;
}

/**
 * The part of the server's data that the device stores, according to the metadata: tables and the links between them.
 */
export class OfflineModel {
  readonly metadata: Metadata;
  readonly tables: Map<string, ModuleTable>;
  readonly #links = new Map<string, Map<string, Link>>();
  readonly #searchFields = new Map<string, FieldDefinition[]>();

  constructor(metadata: Metadata, { exclude, optionsOf }: OfflineModelOptions) {
    const modules = Object.entries(metadata.modules ?? {}).filter(([name]) => !exclude.includes(name));
    this.metadata = metadata;
    this.tables = new Map(
      modules.map(([name, module]) => [name, new ModuleTable(name, module, optionsOf?.(name))]),
    );
    for (const table of this.tables.values()) {
      this.#links.set(table.name, this.#describeLinks(table));
      this.#searchFields.set(table.name, getOfflineModuleSearchFields(table, metadata.server_info));
    }
  }

  table(module: string): ModuleTable | undefined {
    return this.tables.get(module);
  }

  link(module: string, name: string): Link | undefined {
    return this.#links.get(module)?.get(name);
  }

  /** All links of a module's records, in the order of their fields. */
  links(module: string): Link[] {
    return [...(this.#links.get(module)?.values() ?? [])];
  }

  /** The module at the other end of a link, even if it isn't stored. */
  relatedModule(module: string, link: string): string {
    const field = this.metadata.modules?.[module]?.fields?.[link];
    if (field?.module) return field.module;
    const relationship = this.metadata.relationships?.[field?.relationship ?? ''];
    return (relationship?.lhs_module === module ? relationship.rhs_module : relationship?.lhs_module) ?? '';
  }

  searchFields(module: string): FieldDefinition[] {
    return this.#searchFields.get(module) ?? [];
  }

  #describeLinks(table: ModuleTable): Map<string, Link> {
    const links = new Map<string, Link>();
    for (const field of Object.values(table.definition.fields ?? {})) {
      const relationship = this.metadata.relationships?.[field.relationship ?? ''];
      const link =
        field.type === 'link' && relationship && describeLink(this.tables, table, field, relationship);
      if (link) links.set(field.name, link);
    }
    return links;
  }
}
