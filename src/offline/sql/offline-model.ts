import { memoize } from 'lodash-es';
import type { Metadata } from '../../framework/metadata/metadata-types';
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
  /** The modules whose records are stored. */
  readonly modules: string[];
  readonly #optionsOf: OfflineModelOptions['optionsOf'];

  // The app rarely needs all of the modules, so each is described when it is first used.

  readonly table = memoize((module: string): ModuleTable | undefined => {
    const definition = this.modules.includes(module) && this.metadata.modules?.[module];
    return definition ? new ModuleTable(module, definition, this.#optionsOf?.(module)) : undefined;
  });

  readonly searchFields = memoize((module: string) => {
    const table = this.table(module);
    return table ? getOfflineModuleSearchFields(table, this.metadata.server_info) : [];
  });

  readonly #links = memoize((module: string) => this.#describeLinks(module));

  constructor(metadata: Metadata, { exclude, optionsOf }: OfflineModelOptions) {
    this.metadata = metadata;
    this.modules = Object.keys(metadata.modules ?? {}).filter((name) => !exclude.includes(name));
    this.#optionsOf = optionsOf;
  }

  link(module: string, name: string): Link | undefined {
    return this.#links(module).get(name);
  }

  /** All links of a module's records, in the order of their fields. */
  links(module: string): Link[] {
    return [...this.#links(module).values()];
  }

  /** The module at the other end of a link, even if it isn't stored. */
  relatedModule(module: string, link: string): string {
    const field = this.metadata.modules?.[module]?.fields?.[link];
    if (field?.module) return field.module;
    const relationship = this.metadata.relationships?.[field?.relationship ?? ''];
    return (relationship?.lhs_module === module ? relationship.rhs_module : relationship?.lhs_module) ?? '';
  }

  #describeLinks(module: string): Map<string, Link> {
    const links = new Map<string, Link>();
    const table = this.table(module);
    for (const field of Object.values(table?.definition.fields ?? {})) {
      const relationship = this.metadata.relationships?.[field.relationship ?? ''];
      const link =
        table && field.type === 'link' && relationship && describeLink(this, table, field, relationship);
      if (link) links.set(field.name, link);
    }
    return links;
  }
}
