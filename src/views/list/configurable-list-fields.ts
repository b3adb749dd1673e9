import { isEmpty, pickBy, union } from 'lodash-es';
import { Stores } from '../../app/stores/settings-store';
import { getModuleListViews } from '../../app/utils/modules';
import { app } from '../../framework/app';
import { toViewField } from '../../framework/components/panel-fields';
import { getAdditionalFieldsAmount } from '../../framework/records/context-meta';
import {
  arrangeFields,
  getPanelRules,
  getRowRules,
  type LayoutField,
  type ListLayout,
  type ListPanel,
  mapPanelFields,
  PANELS_KEYS,
  type PanelKey,
} from './list-layout';

export { PANELS_KEYS };

/** Field types that list items never show. */
export const unsupportedFieldTypes = ['encrypt', 'image', 'htmleditable'];

/** The layouts of a module by list view. */
type ModuleLayouts = Record<string, ListLayout | undefined>;

/** The size of a list whose items the user can't arrange. */
export interface ListParams {
  type?: string;
  numberOfAdditionalListFields?: number;
}

declare module '../../app/stores/settings-store' {
  interface GeneralSettings {
    /** The metadata that the stored layouts were built for. */
    'lists-meta-hash'?: string;
  }
}

declare module '../../framework/app' {
  interface Services {
    listLayouts: typeof configurableListFields;
  }
}

const STORE = Stores.LISTS_SETTINGS;
const HASH = { store: Stores.SETTINGS, name: 'lists-meta-hash' } as const;
const KEY = /^listFields:(\w+)/i;

/**
 * Stores the layouts of list items: those that the user has arranged, and default ones generated from the server's list
 * views.
 */
export const configurableListFields = {
  getPanelRules,

  getCacheKey(module: string): string {
    return `listFields:${module}`;
  },

  /** For extensions. */
  getParamsFromKey(key: string): { module?: string } {
    return { module: KEY.exec(key)?.[1] };
  },

  getListConfigs(module: string): ModuleLayouts | undefined {
    const entry = app.settingsStore.getSetting({ store: STORE, name: this.getCacheKey(module) });
    // The cast is safe: only this file writes the setting.
    return entry as ModuleLayouts | undefined;
  },

  getListConfig(module: string, listView: string): ListLayout | undefined {
    return this.getListConfigs(module)?.[listView];
  },

  /**
   * The layout with its field definitions, ready for rendering. The given rows, by panel, are used until the user
   * arranges the fields.
   */
  getListConfigPopulated(
    module: string,
    defaultRows?: Record<string, string[][]>,
    listView = 'list',
  ): ListLayout | undefined {
    const layout = this.getListConfig(module, listView);
    if (!layout) return undefined;
    const panels = layout.isSavedByUser ? layout.panels : layout.panels.map(replaceRows(defaultRows));
    const known = new Map(getListViewFields(module, listView).map((field) => [field.name, field]));
    const names = union(
      layout.fields.map(({ name }) => name),
      panels.flatMap(({ fields }) => fields.flat().map(({ name }) => name)),
    );
    return {
      ...layout,
      panels: mapPanelFields(panels, ({ name }) => known.get(name)),
      fields: names.flatMap((name) => known.get(name) ?? []),
    };
  },

  /** Replaces all layouts of a module. */
  saveListConfig({ module, layouts }: { module: string; layouts: ModuleLayouts }): void {
    app.settingsStore.setSetting({
      store: STORE,
      name: this.getCacheKey(module),
      value: toEntry(module, layouts),
    });
  },

  /** The default layouts of a module. */
  generateListConfig(module: string): { module: string; layouts: ModuleLayouts } {
    const listViews = getModuleListViews(module);
    const layouts = listViews.map((listView) => [listView, generateLayout(module, listView)]);
    return { module, layouts: Object.fromEntries(layouts) };
  },

  /**
   * Updates the layouts after a metadata change. Regenerates the default layouts, and removes missing fields from the
   * user's. Modules with incomplete list metadata keep their layouts.
   */
  onSyncComplete(): void {
    const hash = app.metadata.getHash();
    if (app.settingsStore.getSetting(HASH) === hash) return;
    const modules = Object.keys(app.metadata.getModules()).filter((module) =>
      getModuleListViews(module).every((listView) => getListViewFields(module, listView).length),
    );
    const entries = modules.map((module) => {
      const { layouts } = this.generateListConfig(module);
      const arranged = pickBy(this.getListConfigs(module), (layout) => layout?.isSavedByUser);
      for (const [listView, layout] of Object.entries(arranged)) {
        if (layout) layouts[listView] = dropMissingFields(layout, module, listView);
      }
      return [this.getCacheKey(module), toEntry(module, layouts)];
    });
    app.settingsStore.setSetting({ store: STORE, name: Object.fromEntries(entries) });
    app.settingsStore.setSetting({ ...HASH, value: hash });
  },

  /** Number of fields that an item shows when the list has no layout. */
  getDefaultListFieldNumber(module: string, listParams: ListParams = {}): number {
    const { type, numberOfAdditionalListFields } = listParams;
    if (numberOfAdditionalListFields) return numberOfAdditionalListFields;
    if (type === 'dashablelist') return 2;
    return 1 + getAdditionalFieldsAmount(module);
  },

  /** The fields that this user can see in the items of a list, and the names of those shown by default. */
  getFields(module: string, listView = 'list') {
    const fieldsOrdered = getListViewFields(module, listView).filter(
      ({ name, type = '' }) =>
        !unsupportedFieldTypes.includes(type) && app.acl.hasAccess('read', module, { field: name }),
    );
    const shown = fieldsOrdered.filter((field) => field.default);
    return {
      fieldsMap: Object.fromEntries(fieldsOrdered.map((field) => [field.name, field])),
      fieldsOrdered,
      fieldsDefault: (isEmpty(shown) ? fieldsOrdered.slice(0, 1) : shown).map(({ name }) => name),
    };
  },

  getMaxRowsInPanel(panel: PanelKey): number {
    return getPanelRules(panel).maxRows;
  },

  getMaxFieldsInRow(panel: PanelKey, row: number): number {
    return getRowRules(panel, row).maxFieldsInRow;
  },

  hasMaxFieldsInRow(panel: PanelKey, fields: unknown[], row: number): boolean {
    return fields.length >= this.getMaxFieldsInRow(panel, row);
  },
};

function toEntry(module: string, layouts: ModuleLayouts): object {
  return { _hash: app.metadata.getModule(module, '_hash'), ...layouts };
}

function getListViewFields(module: string, listView: string): LayoutField[] {
  const fields = app.metadata.getModule(module, 'views')?.[listView]?.meta?.panels?.[0]?.fields ?? [];
  return fields.map(toViewField).flatMap(({ name, ...field }) => (name ? [{ ...field, name }] : []));
}

function replaceRows(rows: Record<string, string[][]> = {}): (panel: ListPanel) => ListPanel {
  return (panel) => {
    const names = rows[panel.name];
    return names ? { ...panel, fields: names.map((row) => row.map((name) => ({ name }))) } : panel;
  };
}

function generateLayout(module: string, listView: string): ListLayout {
  const { fieldsOrdered, fieldsDefault } = configurableListFields.getFields(module, listView);
  const panels = arrangeFields(fieldsDefault);
  const placed = panels.flatMap(({ fields }) => fields.flat().map(({ name }) => name));
  const fields = fieldsOrdered.map(({ name }) => ({ name })).filter(({ name }) => placed.includes(name));
  return { panels, fields, isSavedByUser: false };
}

function dropMissingFields(layout: ListLayout, module: string, listView: string): ListLayout {
  const present = getListViewFields(module, listView)
    .map(({ name }) => name)
    .filter((name) => app.acl.hasAccess('read', module, { field: name }));
  return {
    ...layout,
    panels: mapPanelFields(layout.panels, (field) => (present.includes(field.name) ? field : undefined)),
    fields: layout.fields.filter(({ name }) => present.includes(name)),
  };
}
