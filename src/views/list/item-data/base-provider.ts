/*
 * Turns a record and its list view into the data that a list item is drawn from. The main step
 * collects flags, an id and either configured panels or module fields, then has the item's content
 * built from that collection. It reaches the id and field steps through `this`, so a provider that
 * replaces one of them changes the result without repeating the rest.
 */
import { app } from '../../../framework/app';
import type { TarvoBean } from '../../../framework/records/tarvo-bean';
import { membersOf } from '../../../framework/utils/members';
import type { InnerListView } from '../inner-list-view';
import { PANELS_KEYS } from '../list-layout';
import { getItemContent } from './item-content';
import type { ItemData, ListItemDataProvider } from './list-item-data-provider';

/** The provider of plain lists. All others inherit from it. */
export const baseProvider: ListItemDataProvider = {
  name: 'list-item',
  parent: null,

  prepareItemData(record: TarvoBean, view: InnerListView): ItemData {
    const hasMenu = !view.contextMenuDisabled;
    const hasSearch = Boolean(view.collection?.query);
    // Later spreads win: `itemsConfig` can replace any value set above it, panels and fields
    // included.
    const data: ItemData = {
      model: record,
      view,
      isMenuVisible: hasMenu,
      isMenuGripVisible: hasMenu && !view.isListItemSwippable,
      moduleName: record.module,
      itemId: this.buildId(record),
      hasSearch,
      detailsCss: `${app.acl.hasAccessToModel('view', record) ? 'has-access' : ''} ${hasSearch ? 'search' : ''}`,
      isModuleVisible: false,
      relationshipField: view.relationshipField,
      ...(view.hasConfiguredFields ? this.preparePanels(view) : this.prepareFields(record, view)),
      ...view.itemsConfig,
    };
    // The content is built from the finished data, and its values win over those of the same name.
    return { ...data, ...getItemContent(record, view, data) };
  },

  buildId: (record) => record.id ?? '',
  extractId: (id) => id,

  preparePanels({ panels, sortBy }) {
    const getRows = (name: string) => panels.find((panel) => panel.name === name)?.fields;
    return { panelMain: getRows(PANELS_KEYS.main), panelSidebar: getRows(PANELS_KEYS.sidebar), sortBy };
  },

  prepareFields(record, { collection, modContextData }) {
    const module = record.module ?? String(record.get('_module'));
    const { listItemTitleField, additionalListFields = [] } = modContextData[module] ?? {};
    // Search results come with the server's highlights.
    const marked = collection?.query ? membersOf(membersOf(record.searchInfo).highlighted) : {};
    // A field that the server has highlighted is left out here: with `email` and `city` configured
    // and `email` highlighted, only `city` remains. Without a query nothing is dropped.
    const additionalFields = additionalListFields.filter(({ name }) => !(name in marked));
    return {
      titleField: listItemTitleField,
      additionalFields: additionalFields.length ? additionalFields : null,
      showLabel: app.config.ui.displayListFieldLabel,
    };
  },
};
