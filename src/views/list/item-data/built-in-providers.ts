/*
 * Defines the lists whose items differ from plain ones, each by a name and just the steps it
 * replaces. Some providers build the item data from scratch, while others call the base step and
 * add to or override its result. Those calls pass on `this`, so that the base step finds the
 * provider's own `prepareFields` or `buildId`.
 */
import { calendar } from '../../../app/utils/calendar';
import type { TarvoBean } from '../../../framework/records/tarvo-bean';
import type { InnerListView } from '../inner-list-view';
import { baseProvider } from './base-provider';
import type { ItemData, ProviderDefinition } from './list-item-data-provider';
import { prepareTimeline, type TimelineSpan } from './subscription-timeline';

const field = (name: string, type: string, label: string) => ({ name, type, label, default: true });

/**
 * Each inner array is one row, here with a single field. The same object is handed out for every
 * item, so it must not be changed. It has no `sortBy`, and the base step asks for it only if the
 * view has configured fields.
 */
const MAPS_PANELS = {
  panelMain: [
    [field('name', 'fullname', 'LBL_NAME')],
    [field('maps_addressLine', 'text', 'LBL_ADDRESS')],
    [field('maps_locality', 'text', 'LBL_LOCALITY')],
  ],
  panelSidebar: [[field('maps_distance', 'text', 'LBL_DISTANCE')]],
};

/** A list of subscriptions on a common timeline. Times are in milliseconds. */
interface SubscriptionList extends InnerListView {
  /**
   * The three times must be set on the view before its items are prepared, since they are read
   * anew for each record.
   */
  _minDate: number;
  _maxDate: number;
  _loadTime: number;
}

interface AgendaList extends InnerListView {
  describeDay(day: TarvoBean): ItemData;
}

/** Providers for lists with special items. */
export const builtInProviders: ProviderDefinition[] = [
  { name: 'list-item-associate' },
  { name: 'list-item-maps', preparePanels: () => MAPS_PANELS },
  {
    name: 'list-item-picker',
    // The base step isn't called, so these items get no menu flags, fields or content. The id is
    // the `cid`, the same as `buildId` gives.
    prepareItemData(record, view) {
      const { label, value, module } = record.attributes;
      return { view, model: record, label, value, module, itemId: record.cid };
    },
    // The entries of this list have no ids.
    buildId: (record) => record.cid,
  },
  {
    name: 'active-subscriptions',
    prepareItemData(record: TarvoBean, view: SubscriptionList) {
      const span: TimelineSpan = { start: view._minDate, end: view._maxDate, now: view._loadTime };
      return { view, model: record, itemId: record.id, ...prepareTimeline(record, span) };
    },
  },
  {
    name: 'calendar-teams',
    prepareItemData(record, view) {
      const userId = record.get('userId');
      const data = baseProvider.prepareItemData.call(this, record, view);
      // An entry without a user keeps the plain data and gets no `iconStyle`.
      if (!userId) return data;
      const color = calendar.pastelColor(String(userId));
      return { ...data, iconStyle: `background: ${color}; color: ${calendar.getColorOn(color)}` };
    },
    prepareFields: (record, view) => ({
      ...baseProvider.prepareFields(record, view),
      titleField: { name: 'displayName' },
    }),
  },
  {
    name: 'calendar-list',
    // The values from `describeDay` come last and so may replace the view, model or id.
    prepareItemData: (day: TarvoBean, view: AgendaList) => ({
      view,
      model: day,
      itemId: day.id,
      ...view.describeDay(day),
    }),
  },
  {
    name: 'email-recipients-search',
    prepareItemData(record, view) {
      // The flag is set after the base step, so it wins even over `itemsConfig`; the content has
      // been built by then and doesn't see it.
      return { ...baseProvider.prepareItemData.call(this, record, view), isModuleVisible: true };
    },
    // The email replaces the module's additional fields after the base has filtered them, so it
    // stays even if the search highlighted it.
    prepareFields: (record, view) => ({
      ...baseProvider.prepareFields(record, view),
      additionalFields: [{ name: 'email', type: 'email' }],
    }),
  },
  {
    name: 'document-merges-list',
    prepareItemData(record, view) {
      const status = String(record.get('status'));
      // Any other status, or none at all, becomes `unavailable`: a missing one is first turned
      // into the text `undefined`, which isn't in the list.
      const statusOfItem = ['error', 'success'].includes(status) ? status : 'unavailable';
      return { ...baseProvider.prepareItemData.call(this, record, view), statusOfItem };
    },
  },
  {
    name: 'cloud-drive-item',
    prepareItemData: (file, view) => ({
      view,
      model: file,
      itemId: file.id,
      title: file.get('name'),
      recordIcon: file.get('isFolder') ? 'list.folder' : 'list.file',
    }),
  },
];
