/*
 * Describes the dashlet area as one object: its views, its templates and a start function. Each
 * view entry ties a type name to a class, and some also name a module, so the same type can have a
 * class of its own there: the tabbed list has a general entry and one for a single module. One
 * class may also serve several entries, as the activity stream does. The stylesheets are imported
 * for their effect alone, and their order matters where rules of equal weight compete. The
 * remaining exports let other areas use parts of the dashlets without importing from their
 * folders.
 */
import './dashboard/dashboard.css';
import './base/dashlet.css';
import './charts/chart-dashlet.css';
import './drives/drives.css';
import './forecasts/forecasts.css';
import './purchases/purchases.css';
import './reports/reports.css';
import './signatures/signatures.css';
import './stream/activity-stream.css';
import './web/web.css';
import '../views/posts/post.css';
import Handlebars from 'handlebars/runtime';
import { app } from '../framework/app';
import type { Area } from '../ui/areas/area';
import { inboxItemProvider } from '../views/processes/inbox-item-provider';
import { DashletView } from './base/dashlet-view';
import { ChartDashletView, loadCharts } from './charts/chart-dashlet-view';
import { DonutChartDashlet } from './charts/donut-chart-dashlet';
import { OpportunityMetricsDashlet } from './charts/opportunity-metrics-dashlet';
import { DashboardView } from './dashboard/dashboard-view';
import { CloudDriveDashlet } from './drives/cloud-drive-dashlet';
import { BubbleChartDashlet } from './forecasts/bubble-chart-dashlet';
import { ForecastChartDashlet } from './forecasts/forecast-chart-dashlet';
import { ForecastDetailsDashlet } from './forecasts/forecast-details-dashlet';
import { ForecastParetoDashlet } from './forecasts/forecast-pareto-dashlet';
import { ForecastPipelineDashlet } from './forecasts/forecast-pipeline-dashlet';
import { CasesSummaryDashlet } from './lists/cases-summary-dashlet';
import { ListViewDashlet } from './lists/list-view-dashlet';
import { ProcessInboxDashlet } from './lists/process-inbox-dashlet';
import { TabbedListViewDashlet } from './lists/tabbed-list-view-dashlet';
import { ActiveSubscriptionsDashlet } from './purchases/active-subscriptions-dashlet';
import { PurchaseHistoryDashlet } from './purchases/purchase-history-dashlet';
import { PurchasedItemsView } from './purchases/purchased-items-view';
import { ReportDashlet } from './reports/report-dashlet';
import { ReportsRecordsListView } from './reports/reports-records-list-view';
import { SavedReportsChartDashlet } from './reports/saved-reports-chart-dashlet';
import { TableSettingsView } from './reports/table-settings-view';
import { recipientProvider } from './signatures/choose-recipients';
import { DocuSign } from './signatures/docusign';
import { DocuSignDashlet } from './signatures/docusign-dashlet';
import { activityHelpers } from './stream/activity-helpers';
import { activityProvider } from './stream/activity-provider';
import { ActivityStreamDashlet } from './stream/activity-stream-dashlet';
import { SocialFeedDashlet } from './web/social-feed-dashlet';
import { WebPageDashlet } from './web/web-page-dashlet';

/** Used by the lists of a record's documents. */
export { copyDocuments } from './drives/copy-documents';
/** Used by the screens of envelopes and documents. */
export { envelopeActions, signDocument } from './signatures/envelope-actions';
/** The base classes for the dashlets of extensions. */
export { ChartDashletView, DashletView, DonutChartDashlet, loadCharts };

/** Dashboards, and a view for each type of dashlet. */
const dashlets: Area = {
  views: [
    { baseType: 'dashboard', cmp: DashboardView },
    { baseType: 'list-view-dashlet', cmp: ListViewDashlet },
    { baseType: 'tabbed-list-view-dashlet', cmp: TabbedListViewDashlet },
    { baseType: 'tabbed-list-view-dashlet', module: 'zulo_Inbox', cmp: ProcessInboxDashlet },
    { baseType: 'cases-summary', cmp: CasesSummaryDashlet },
    { baseType: 'opportunity-metrics', cmp: OpportunityMetricsDashlet },
    { baseType: 'bubblechart', cmp: BubbleChartDashlet },
    { baseType: 'donutchart', cmp: DonutChartDashlet },
    { baseType: 'forecastchart', cmp: ForecastChartDashlet },
    { baseType: 'forecast-pareto', cmp: ForecastParetoDashlet },
    { baseType: 'forecast-pipeline', cmp: ForecastPipelineDashlet },
    { baseType: 'forecastdetails', cmp: ForecastDetailsDashlet },
    { baseType: 'saved-reports-chart', cmp: SavedReportsChartDashlet },
    { baseType: 'report-dashlet', cmp: ReportDashlet },
    { baseType: 'reports-records-list', cmp: ReportsRecordsListView },
    { baseType: 'table-settings', cmp: TableSettingsView },
    { baseType: 'activitystream-dashlet', cmp: ActivityStreamDashlet },
    { baseType: 'list', module: 'Activities', cmp: ActivityStreamDashlet },
    { baseType: 'active-subscriptions', cmp: ActiveSubscriptionsDashlet },
    { baseType: 'purchase-history', cmp: PurchaseHistoryDashlet },
    { baseType: 'purchase-history-pli-view', cmp: PurchasedItemsView },
    { baseType: 'twitter-container-dashlet', cmp: SocialFeedDashlet },
    { baseType: 'webpage', cmp: WebPageDashlet },
    { baseType: 'cloud-drive', cmp: CloudDriveDashlet },
    { baseType: 'docusign', cmp: DocuSignDashlet },
  ],
  templates: import.meta.glob('./**/*.hbs', { eager: true, import: 'default' }),
  // Holds the registrations that act on shared objects, so importing the module doesn't carry them
  // out. They use the app and the Handlebars runtime, and take effect only once this function is
  // called.
  start() {
    // Registers a whole map of helpers, with each key as a helper's name. Templates look up their
    // helpers when they are rendered, so this has to happen before the first template that uses
    // one of them. A helper of the same name that was registered earlier on this runtime is
    // replaced.
    Handlebars.registerHelper(activityHelpers);
    // The providers come from three different folders and are added in this order. A new one only
    // needs a place in this list.
    const providers = [inboxItemProvider, activityProvider, recipientProvider];
    for (const provider of providers) app.listItemDataProviders.add(provider);
    // The instance is created here and not at the top of the module, so its constructor runs at
    // the start and not on import. Calling the function again would create a second instance.
    app.augment('docuSign', new DocuSign(), true);
  },
};
/**
 * Importing this object also loads every class and stylesheet above, since all of these imports
 * are static.
 */
export default dashlets;
