import { prepareScaling } from './app/utils/resize-image';
import { loadCharts } from './charts/load-charts';
import type { AreaRow } from './ui/areas/area';

/*
 * Parts of the app that the first screen doesn't need. Each is a folder whose index file provides its views, templates
 * and styles, and is loaded on first use. The view names are listed here, so that menus and actions know from the start
 * which views exist.
 */
export const areas = {
  // The first one to load while the phone is idle.
  forms: {
    views: ['edit', { baseType: 'edit', module: 'Tasks' }, 'selection-list'],
    load: () => import('./views/forms'),
  },
  newMetadata: { load: () => import('./framework/metadata/reduction') },
  moduleIcons: { load: () => import('./ui/module-icons') },
  actionButtons: { load: () => import('./views/action-buttons') },
  emails: {
    views: [
      { baseType: 'edit', module: 'Emails' },
      { baseType: 'headerEdit', module: 'Emails' },
    ],
    load: () => import('./views/emails'),
  },
  addressEdit: { views: ['address-edit'], load: () => import('./views/address-edit') },
  about: { views: ['about'], load: () => import('./views/about') },
  appointments: {
    views: [
      { baseType: 'edit', module: 'Calls' },
      { baseType: 'edit', module: 'Meetings' },
      'recurrence-detail',
      'recurrence-edit',
    ],
    load: () => import('./views/appointments'),
  },
  callerId: { load: () => import('./caller-id/sync') },
  callerIdScreens: {
    views: ['callerid-settings', 'caller-id-setup'],
    load: () => import('./views/caller-id'),
  },
  calendar: { views: [{ baseType: 'list', module: 'Calendar' }], load: () => import('./views/calendar') },
  // The chart library doesn't know the app, so it has no views.
  charts: { load: async () => ({ default: {}, library: await loadCharts() }) },
  dashlets: {
    views: [
      'dashboard',
      'activitystream-dashlet',
      'table-settings',
      { baseType: 'list', module: 'Activities' },
    ],
    load: () => import('./dashlets'),
  },
  documentMerges: {
    views: [{ baseType: 'list', module: 'DocumentMerges' }],
    load: () => import('./views/document-merges'),
  },
  developerTools: {
    views: ['offlineSettings', 'errorEmulation'],
    load: () => import('./views/developer-tools'),
  },
  errorEmulator: { load: () => import('./offline/dev') },
  offline: { load: () => import('./offline/session') },
  offlineScreens: {
    views: [
      'offline',
      'offlineStats',
      'bulk-load-setup',
      { baseType: 'inner-list', module: 'TxLog' },
      { baseType: 'detail', module: 'TxLog' },
    ],
    load: () => import('./views/offline'),
  },
  biometrySetup: { views: ['touchid-setup'], load: () => import('./views/biometry-setup') },
  rating: { load: () => import('./views/rating') },
  externalLogin: { load: () => import('./login/external') },
  filterEditors: {
    views: [
      'filter-edit',
      'filter-item',
      'global-search-filter-edit-view',
      'maps-filter-edit-view',
      'runtime-filters',
      'runtime-filters-edit',
      'runtime-filters-item',
    ],
    load: () => import('./views/filter-editors'),
  },
  // Photos are scaled in a worker.
  pictureWorker: { load: () => prepareScaling().then(() => ({ default: {} })) },
  imageQuality: { views: ['image-quality-selector'], load: () => import('./views/image-quality') },
  maps: {
    views: ['maps-filtered-list'],
    load: () => import('./views/maps'),
  },
  navigationApps: { load: () => import('./views/navigation-apps') },
  manyRecords: { load: () => import('./views/many-records') },
  listSettings: {
    views: ['list-settings-edit'],
    load: () => import('./views/list-settings'),
  },
  settings: { views: ['settings', 'notification-settings'], load: () => import('./views/settings') },
  tutorial: { load: () => import('./views/tutorial') },
  posts: {
    views: ['taggable', { baseType: 'list', module: 'Comments' }],
    load: () => import('./views/posts'),
  },
  noteForm: { views: [{ baseType: 'edit', module: 'Notes' }], load: () => import('./views/note-form') },
  opportunityForm: {
    views: [
      { baseType: 'edit', module: 'Opportunities' },
      { baseType: 'edit', module: 'RevenueLineItems' },
    ],
    load: () => import('./views/opportunity-form'),
  },
  purchasedItemForm: {
    views: [{ baseType: 'edit', module: 'PurchasedLineItems' }],
    load: () => import('./views/purchased-item-form'),
  },
  quotes: {
    views: [
      { baseType: 'detail', module: 'Quotes' },
      { baseType: 'edit', module: 'Quotes' },
      'qli-bundles-summary',
    ],
    load: () => import('./views/quotes'),
  },
  recordPdfs: { load: () => import('./views/record-pdfs') },
  richText: { views: ['html-edit', 'html-editor'], load: () => import('./views/rich-text') },
  tagSelection: { views: ['tag-selection'], load: () => import('./views/tag-selection') },
  textareaEdit: { views: ['textarea-edit'], load: () => import('./views/textarea-edit') },
  userForm: { views: [{ baseType: 'edit', module: 'Users' }], load: () => import('./views/user-form') },
  processes: {
    views: [
      { baseType: 'list', module: 'zulo_Inbox' },
      { baseType: 'detail', module: 'zulo_Inbox' },
      { baseType: 'edit', module: 'zulo_Inbox' },
      { baseType: 'headerEdit', module: 'zulo_Inbox' },
    ],
    load: () => import('./views/processes'),
  },
  leadConversion: { views: ['lead-conversion'], load: () => import('./views/lead-conversion') },
} satisfies Record<string, AreaRow>;

declare module './ui/areas/area' {
  interface AreaTable {
    rows: typeof areas;
  }
}
