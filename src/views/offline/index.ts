/*
 * Collects the views, templates and styles for offline work into one area definition. The list and
 * detail views are tied to the TxLog module, while the other views are registered by their type
 * alone.
 */
import Handlebars from 'handlebars/runtime';
import type { Area } from '../../ui/areas/area';
import { BulkLoadSetupView } from './bulk-load-setup-view';
import { OfflineStatsView } from './offline-stats-view';
import { OfflineStatusView } from './offline-status-view';
import { transactionHelpers } from './transaction-helpers';
import { TxLogDetailView } from './tx-log-detail-view';
import { TxLogListView } from './tx-log-list-view';
import './offline.css';
import './tx-log.css';

const offlineScreens: Area = {
  views: [
    { baseType: 'offline', cmp: OfflineStatusView },
    { baseType: 'offlineStats', cmp: OfflineStatsView },
    { baseType: 'bulk-load-setup', cmp: BulkLoadSetupView },
    { baseType: 'inner-list', module: 'TxLog', cmp: TxLogListView },
    { baseType: 'detail', module: 'TxLog', cmp: TxLogDetailView },
  ],
  templates: import.meta.glob('./**/*.hbs', { eager: true, import: 'default' }),
  // The helpers are registered when the area starts, not on import. Templates that use them must
  // render after that.
  start: () => Handlebars.registerHelper(transactionHelpers),
};
export default offlineScreens;
