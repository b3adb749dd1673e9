/*
 * Builds the metadata and the label files from the module definitions, and lets them be changed
 * while the server runs. `reset` creates both; the methods that change them work on the private
 * state in place and then call `#update`, which renews the hashes. `select` and `labels` hand out
 * the results. A new method that changes something has to end with `#update` too, otherwise
 * clients would see the old hash and keep outdated metadata.
 */
import { unset } from 'lodash-es';
import type { LabelFile, Metadata } from '../../src/framework/metadata/metadata-types.ts';
import { hashOf } from '../crm/hash.ts';
import { currencies } from '../data/currencies.ts';
import { appStrings } from '../data/labels/index.ts';
import { lists } from '../data/lists.ts';
import type { Language, SampleField, Texts } from '../module-definition.ts';
import { forecasts } from '../modules/forecasts.ts';
import {
  modules as allModules,
  relationships as allRelationships,
  filterOperators,
} from '../modules/index.ts';
import { globalViews } from './dashlet-views.ts';
import { describeModule, fieldLabelKey, fieldsOf } from './module-metadata.ts';
import { serverConfig } from './server-config.ts';

export interface ServerIdentity {
  serverVersion: string;
  edition: string;
  withoutForecasts?: boolean;
  /** Whether clients may store records on their devices. */
  offline?: boolean;
}

/** A field that a module gets while the server is running. */
export interface NewField {
  name: string;
  type: string;
  label: string;
  /** The list with the choices of a dropdown. */
  options?: string;
  required?: boolean;
}

/**
 * Built-in modules aren't sent to clients.
 */
const modules = allModules.filter(({ isBuiltIn }) => !isBuiltIn);
const sentNames = modules.map(({ name }) => name);
/**
 * Both ends have to be among the sent modules, so that no relationship names a module that the
 * client doesn't get.
 */
const relationships = allRelationships.filter(({ lhs_module, rhs_module }) =>
  [lhs_module, rhs_module].every((name) => sentNames.includes(name)),
);

/** The languages that users can choose, and the one in which they get the labels. */
const LANGUAGES: Record<string, Language> = { en_us: 'en_us', de_DE: 'de_DE', he_IL: 'en_us' };

/** Older versions can't filter by distance. */
const FIRST_WITH_MAPS = 12;

/** The server's metadata: modules, relationships, settings, and their texts in each language. */
export class MetadataSource {
  readonly #identity: ServerIdentity;
  #document: Metadata = {};
  #labels = new Map<string, Labels & { _hash?: string }>();
  /** Clients with a different hash have to update their metadata. */
  hash = '';

  constructor(identity: ServerIdentity) {
    this.#identity = identity;
    this.reset();
  }

  /** Restores the initial metadata. */
  reset(): void {
    // The description contains constants that are shared, such as `currencies` and `globalViews`.
    // Without the copy, later changes would end up in them and outlast a reset.
    this.#document = structuredClone(describeServer(this.#identity));
    // Only the major version counts: "11.3" gives 11 and loses the filter, "12.0" keeps it.
    // `unset` ignores modules without such a path.
    if (parseInt(this.#identity.serverVersion, 10) < FIRST_WITH_MAPS) {
      for (const module of Object.values(this.#document.modules ?? {})) {
        unset(module, 'filters.default.meta.fields.$distance');
      }
    }
    // Languages with the same texts still get label objects of their own. Building them again also
    // drops the labels of added fields.
    this.#labels = new Map(
      Object.entries(LANGUAGES).map(([language, texts]) => [language, describeLabels(texts)]),
    );
    this.#update();
  }

  /** Adds a field to a module and to its screens, like an administrator. */
  addField(module: string, { name, label, ...field }: NewField): void {
    // For an unknown module, the defaults are objects that nobody keeps, so the call has no effect
    // on the metadata instead of failing.
    const { fields = {}, views = {} } = this.#document.modules?.[module] ?? {};
    // The field itself only refers to its label by key; the text goes into the label files below.
    fields[name] = { ...field, name, vname: fieldLabelKey(name) };
    // The field goes to the end of the first panel. A view that is missing or has no panels is
    // skipped.
    for (const view of ['detail', 'edit']) views[view]?.meta?.panels?.[0]?.fields.push(name);
    for (const labels of this.#labels.values()) {
      // There is just one label, so it is used for each language.
      Object.assign(labels.mod_strings[module] ?? {}, { [fieldLabelKey(name)]: label });
    }
    this.#update();
  }

  changeField(module: string, name: string, changes: Partial<SampleField>): void {
    // Merges at the top level only: a nested value in `changes` replaces the old one completely.
    Object.assign(this.#document.modules?.[module]?.fields?.[name] ?? {}, changes);
    this.#update();
  }

  removeField(module: string, name: string): void {
    this.#dropField(module, name);
    this.#update();
  }

  /** Removes a module, and the fields of others that lead to it. */
  removeModule(name: string): void {
    const { modules = {}, modules_info = {} } = this.#document;
    delete modules[name];
    delete modules_info[name];
    // `Object.entries` and `Object.values` make their lists beforehand, so fields can be deleted
    // during the loops.
    for (const [module, { fields = {} }] of Object.entries(modules))
      for (const field of Object.values(fields))
        if (field.module === name) this.#dropField(module, field.name);
    this.#update();
  }

  /**
   * Leaves the hashes to the caller, so that `removeModule` can drop many fields and compute them
   * once. The label of the field stays in the label files.
   */
  #dropField(module: string, name: string): void {
    const { fields = {}, views = {} } = this.#document.modules?.[module] ?? {};
    delete fields[name];
    // The field has to leave the screens too. Panels list a field either by its name or as an
    // object with a name.
    for (const panel of Object.values(views).flatMap((view) => view?.meta?.panels ?? []))
      panel.fields = panel.fields.filter(
        (field) => (typeof field === 'string' ? field : field.name) !== name,
      );
  }

  /** Changes settings that clients get, like an administrator. */
  changeConfig(changes: Record<string, unknown>): void {
    Object.assign(this.#document.config ?? {}, changes);
    this.#update();
  }

  /** The parts of the metadata that a client asks for; all by default. */
  select(types: string[], moduleNames: string[] = []): Metadata {
    const parts = Object.entries(this.#document).filter(
      ([name]) => types.length === 0 || types.includes(name),
    );
    // This is the hash of the complete metadata, not of the chosen parts, so clients can compare
    // it whatever they asked for. The answer is a new object, so narrowing its modules below
    // doesn't remove any from the document.
    const answer: Metadata = { ...Object.fromEntries(parts), _hash: this.hash };
    if (answer.modules && moduleNames.length > 0) {
      const chosen = Object.entries(answer.modules).filter(([name]) => moduleNames.includes(name));
      answer.modules = Object.fromEntries(chosen);
    }
    return answer;
  }

  /** All texts in one language. */
  labels(language: string): LabelFile | undefined {
    // Undefined for a code that isn't a key of `LANGUAGES`; upper and lower case matter.
    return this.#labels.get(language);
  }

  /**
   * The order counts: modules and labels get their own hashes first, because the total hash
   * includes them.
   */
  #update(): void {
    const { modules = {} } = this.#document;
    // Takes the old hash out before computing the new one. Otherwise each hash would depend on the
    // one before, and an unchanged module would look changed.
    for (const [name, { _hash, ...module }] of Object.entries(modules)) modules[name] = withHash(module);
    // Setting an existing key of a map adds no entry, so the loop still ends.
    for (const [language, { _hash, ...labels }] of this.#labels) this.#labels.set(language, withHash(labels));
    this.hash = hashOf([this.#document, ...this.#labels.values()]);
  }
}

/**
 * With `withoutForecasts`, the modules get an entry for Forecasts with an empty `config`. A module
 * counts as a tab unless its definition says otherwise, and `visible` follows `tab`: with `tab:
 * false` alone, it is also invisible.
 */
function describeServer({
  serverVersion,
  edition,
  withoutForecasts,
  offline = true,
}: ServerIdentity): Metadata {
  const addresses = Object.keys(LANGUAGES).map((language) => [language, `rest/v10/labels/${language}`]);
  const labels = { default: 'en_us', ...Object.fromEntries(addresses) };
  return {
    server_info: {
      version: serverVersion,
      flavor: edition,
      site_id: 'sample-crm',
      fts: { enabled: true },
      ftsEnabled: true,
      portal_active: false,
    },
    config: { ...serverConfig, offlineEnabled: offline },
    currencies,
    labels,
    ordered_labels: labels,
    modules: {
      ...Object.fromEntries(modules.map((module) => [module.name, describeModule(module)])),
      ...(withoutForecasts && { Forecasts: { ...describeModule(forecasts), config: {} } }),
    },
    modules_info: Object.fromEntries(
      modules.map(({ name, tab: isTab = true, visible = isTab }) => [
        name,
        { enabled: true, visible, display_tab: isTab, show_subpanels: true, quick_create: isTab },
      ]),
    ),
    relationships: Object.fromEntries(relationships.map((relationship) => [relationship.name, relationship])),
    filters: { operators: { meta: filterOperators } },
    views: globalViews,
    editable_dropdown_filters: {},
    _override_values: [],
  };
}

type Labels = ReturnType<typeof describeLabels>;

/**
 * The labels of a module's own come last, so they win over those derived from its names and fields
 * under the same key.
 */
function describeLabels(language: Language) {
  const translate = (texts: Record<string, Texts>) =>
    Object.fromEntries(Object.entries(texts).map(([key, text]) => [key, text[language]]));
  return {
    app_strings: translate(appStrings),
    app_list_strings: Object.fromEntries(Object.entries(lists).map(([name, list]) => [name, list[language]])),
    mod_strings: Object.fromEntries(
      modules.map((module) => [
        module.name,
        {
          LBL_MODULE_NAME: module.plural[language],
          LBL_MODULE_NAME_SINGULAR: module.singular[language],
          ...Object.fromEntries(
            Object.entries(fieldsOf(module)).map(([field, { label }]) => [
              fieldLabelKey(field),
              label[language],
            ]),
          ),
          ...translate(module.labels ?? {}),
        },
      ]),
    ),
  };
}

/**
 * Returns a copy and leaves the value as it is. The value must not contain an old `_hash`, which
 * would be hashed as well.
 */
function withHash<Value extends object>(value: Value): Value & { _hash: string } {
  return { ...value, _hash: hashOf(value) };
}
