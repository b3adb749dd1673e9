import { app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';
import { isAccessibleModule } from '../utils/modules';
import type { DashletEntry, DashletSettings } from './dashlet-entry';

/** The dashboard that contains a dashlet. */
export interface DashboardPlace {
  /** "Home", or the module whose records have the dashboard. */
  module: string;
  isRecordDashboard: boolean;
}

export interface DashletType {
  /** First server version that has the type. If not set, the type is shown when the server defines tabs for it. */
  minServerVersion?: string;
  /** Name of the view that shows it, if it differs from the type. */
  view?: string;
  /** Defaults for settings that the server leaves out. */
  defaults?: DashletSettings;
  /** Shown even if the server doesn't have the module that the dashlet names. */
  isModuleAgnostic?: boolean;
  /** Kinds of reports that can be shown without a chart. */
  supportedDataTypes?: string[];
  /** Further conditions besides the version. */
  canShow?(dashlet: DashletEntry, place: DashboardPlace): boolean;
}

const SORT_PURCHASES = {
  name: 'order_by',
  type: 'enum',
  label: 'LBL_MOBILE_SORT_BY',
  options: 'purchase_history_sort_dom',
  view: 'edit',
  default: true,
  enabled: true,
};

/** Every type of dashlet that the app can show, by its name on the server. */
export const dashletTypes: Record<string, DashletType> = {
  // Lists
  dashablelist: {
    minServerVersion: '7.2',
    view: 'list-view-dashlet',
    canShow: ({ view: { module = '' } }) => module !== 'Calendar' && isAccessibleModule(module),
  },
  'tabbed-dashlet': {
    minServerVersion: '7.2',
    view: 'tabbed-list-view-dashlet',
    canShow: ({ view }) => getTabs(view).some((tab) => isAccessibleModule(String(membersOf(tab).module))),
  },
  'active-tasks': { defaults: { visibility: 'user' } },
  'inactive-tasks': { defaults: { visibility: 'user' } },
  history: { defaults: { filter: 7, visibility: 'user' } },
  'planned-activities': { defaults: { date: 'today', visibility: 'user' } },
  casessummary: {
    minServerVersion: '7.5.0.0',
    view: 'cases-summary',
    canShow: () => isAccessibleModule('Cases'),
  },
  'activitystream-dashlet': { minServerVersion: '7.2', canShow: canShowStream },
  'purchase-history': {
    minServerVersion: '10.3',
    defaults: { module: 'Purchases', order_by: SORT_PURCHASES },
    canShow: (_dashlet, { isRecordDashboard }) =>
      isRecordDashboard && ['Purchases', 'PurchasedLineItems'].every((module) => isAccessibleModule(module)),
  },
  'active-subscriptions': {
    minServerVersion: '10.3',
    canShow: (_dashlet, { isRecordDashboard }) => isRecordDashboard && isAccessibleModule('Purchases'),
  },

  // Charts and figures
  bubblechart: { minServerVersion: '7.2' },
  'opportunity-metrics': { minServerVersion: '7.6.0.0RC3' },
  'forecast-pareto': { minServerVersion: '7.6.0.0RC3' },
  'forecast-pipeline': { minServerVersion: '7.6.0.0RC3' },
  'sales-pipeline': { minServerVersion: '7.8.0.0RC2', view: 'forecast-pipeline' },
  forecastdetails: { minServerVersion: '7.6.0.0RC3' },
  'saved-reports-chart': { minServerVersion: '7.2' },
  'report-dashlet': {
    minServerVersion: '12.2',
    supportedDataTypes: ['tabular', 'summary', 'detailed_summary'],
    canShow: ({ view }) => hasReportChart(view) || isReportDataTypeSupported(String(view.reportType)),
  },

  // Other services
  'cloud-drive': { minServerVersion: '12.0', isModuleAgnostic: true, defaults: { visibility: 'user' } },
  docusign: { minServerVersion: '12.0' },
  twitter: { minServerVersion: '7.5.0.0', isModuleAgnostic: true, view: 'twitter-container-dashlet' },
  webpage: { minServerVersion: '7.5.0.0', isModuleAgnostic: true },
};

/** Returns the tabs that the server defines for a type of dashlet. */
export function getTabs({ module, type = '' }: DashletSettings): unknown[] {
  const { tabs } = membersOf(app.metadata.getView(module, type));
  return Array.isArray(tabs) ? tabs : [];
}

/** Returns the type to look up in `dashletTypes`. A dashlet with tabs counts as a list with tabs. */
export function getEffectiveType(settings: DashletSettings): string {
  return getTabs(settings).length ? 'tabbed-dashlet' : (settings.type ?? '');
}

export const hasReportChart = ({ chartType }: DashletSettings) => Boolean(chartType && chartType !== 'none');

/** Returns whether a report can be shown as a table. */
export function isReportDataTypeSupported(reportType: string): boolean {
  const { supportedDataTypes = [] } = app.config.dashboards.dashlets['report-dashlet'] ?? {};
  return supportedDataTypes.includes(reportType);
}

function canShowStream(_dashlet: DashletEntry, { module, isRecordDashboard }: DashboardPlace): boolean {
  const hasStream = !isRecordDashboard || Boolean(app.metadata.getModule(module)?.activityStreamEnabled);
  return app.supportedFeatures.activities && hasStream;
}
