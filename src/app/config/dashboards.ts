interface DashletSettings {
  minServerVersion: string;
  icon?: string;
  supportedDataTypes?: string[];
}

/** The dashlets that the app can show, each with the first server version that has it. */
const dashlets: Record<string, DashletSettings> = {
  dashablelist: { minServerVersion: '7.2' },
  'tabbed-dashlet': { minServerVersion: '7.2' },
  'forecast-pareto': { minServerVersion: '7.6.0.0RC3' },
  bubblechart: { minServerVersion: '7.2' },
  'forecast-pipeline': { minServerVersion: '7.6.0.0RC3' },
  'sales-pipeline': { minServerVersion: '7.8.0.0RC2', icon: 'icon-trophy' },
  'activitystream-dashlet': { minServerVersion: '7.2' },
  'saved-reports-chart': { minServerVersion: '7.2' },
  'report-dashlet': {
    minServerVersion: '12.2',
    supportedDataTypes: ['tabular', 'summary', 'detailed_summary'],
  },
  forecastdetails: { minServerVersion: '7.6.0.0RC3' },
  twitter: { minServerVersion: '7.5.0.0' },
  webpage: { minServerVersion: '7.5.0.0' },
  'opportunity-metrics': { minServerVersion: '7.6.0.0RC3' },
  casessummary: { minServerVersion: '7.5.0.0' },
  'purchase-history': { minServerVersion: '10.3' },
  'active-subscriptions': { minServerVersion: '10.3' },
  'cloud-drive': { minServerVersion: '12.0' },
  docusign: { minServerVersion: '12.0' },
};

export const dashboards = {
  enabled: true,
  minServerVersion: '7.2',
  recordDashboardsEnabled: true,
  dashlets,
};
