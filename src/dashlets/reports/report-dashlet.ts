import type { EventHandler } from 'backbone';
import { isEqual } from 'lodash-es';
import { hasReportChart, isReportDataTypeSupported } from '../../app/dashboards/dashlet-types';
import { logError } from '../../app/logger';
import { awaitHere } from '../../app/screens/await-here';
import { checkConnection } from '../../app/utils/connection';
import { app } from '../../framework/app';
import type { LoadOptions } from '../../framework/components/load-context';
import { versionCompare } from '../../framework/utils';
import type { SwitchOptions } from '../../ui/container/switcher';
import type { ViewDefinition } from '../../ui/container/view-definition';
import { listShownViews } from '../../ui/shown-views';
import type { TarvoView } from '../../ui/tarvo-view';
import { openOnTop } from '../../views/drafts/draft-place';
import type { Opening } from '../../views/drafts/drafts';
import { forgetChoices } from '../../views/drafts/settings-guard';
import type {
  ConditionChange,
  RuntimeCondition,
  RuntimeFiltersData,
} from '../../views/filter-editors/runtime-filters-view';
import { type DashletAction, DashletView, type DashletViewOptions } from '../base/dashlet-view';
import { ReportChartView } from './report-chart-view';
import { ReportDataTableView } from './report-data-table-view';
import { ReportSource } from './report-source';
import type { Column } from './report-table-data';
import { type TableSettingsChange, type TableSettingsData, TableSettingsView } from './table-settings-view';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'report-dashlet': typeof ReportDashlet;
  }
}

declare module '../../views/drafts/drafts' {
  interface Opening {
    reportColumns?: Omit<TableSettingsData, 'onChange'>;
    reportConditions?: EnteredConditions;
  }
}

type EnteredConditions = Omit<RuntimeFiltersData, 'isReadOnly' | 'areChoicesMissing' | 'onApply'>;

/** A button in the toolbar of a report. */
interface ReportAction extends DashletAction {
  /** The view that the button opens. The button is highlighted while this view is visible. */
  viewId?: string;
  /** Only available for the table. */
  isOfTable?: boolean;
  /** Collapses or expands all groups. The label says which of the two. */
  isFolding?: boolean;
}

/** Since this version, the server sends the filters of a report ... */
const VERSION_WITH_FILTERS = '11_19';
/** ... and since this one, the user can change them. */
const VERSION_WITH_CHANGES = '11_20';

/** A saved report as a chart, a table, or both. */
export class ReportDashlet extends DashletView {
  override className = 'dashlet report-dashlet';
  override loadViewOnSwitch = true;
  override dashletOptionsTpl = 'report-dashlet-options';
  override dashletActions: ReportAction[] = [];
  declare source: ReportSource;

  override initialize(options: DashletViewOptions): void {
    this.source = new ReportSource({ ...options.meta?.view });
    super.initialize(options);
  }

  override getViewDefs({ meta, parentModel, dashboardId }: DashletViewOptions): ViewDefinition[] {
    const shared = { meta, parentModel, dashboardId, source: this.source };
    return [
      ...(meta && hasReportChart(meta.view) ? [{ ...shared, viewId: 'chart', view: ReportChartView }] : []),
      ...(isReportDataTypeSupported(String(meta?.view.reportType))
        ? [{ ...shared, viewId: 'dataTableView', view: ReportDataTableView }]
        : []),
    ];
  }

  // The toolbar

  override initDashletOptions(): void {
    const actions: (ReportAction & { isMissing?: boolean })[] = [
      {
        viewId: 'chart',
        icon: 'dashlets.report-dashlet.chart',
        label: 'LBL_MOBILE_REPORT_CHART',
        handler: () => this.#show('chart'),
      },
      {
        viewId: 'dataTableView',
        icon: 'dashlets.report-dashlet.table',
        label: 'LBL_MOBILE_REPORT_TABLE',
        handler: () => this.#show('dataTableView'),
      },
      {
        icon: 'dashlets.report-dashlet.filter',
        label: 'LBL_MOBILE_REPORT_FILTERS',
        handler: () => this.showFilters(),
        isMissing: !isRestSince(VERSION_WITH_FILTERS),
      },
      {
        icon: '',
        label: 'LBL_TABLE_COLLAPSE',
        isFolding: true,
        isOfTable: true,
        handler: () => this.#table?.toggleGroups(),
        isMissing: this.settings.reportType !== 'detailed_summary',
      },
      {
        icon: 'dashlets.report-dashlet.settings',
        label: 'LBL_MOBILE_REPORT_COLUMNS',
        isOfTable: true,
        handler: () => this.showColumns(),
      },
    ];
    const hasView = (viewId?: string) => !viewId || this._viewDefs.some((each) => each.viewId === viewId);
    this.dashletActions = actions.filter(({ viewId, isMissing }) => !isMissing && hasView(viewId));
    super.initDashletOptions();
  }

  /** A report without a table offers nothing to choose. */
  override dashletOptionsEnabled(): boolean {
    return isReportDataTypeSupported(String(this.settings.reportType));
  }

  get shownActions(): (ReportAction & { index: number; isActive: boolean })[] {
    const shown = this._viewDefs[this.activeIndex ?? 0]?.viewId;
    return this.dashletActions
      .map((action, index) => ({ ...action, index, isActive: action.viewId === shown }))
      .filter(({ isOfTable }) => !isOfTable || shown === 'dataTableView');
  }

  #show(viewId: string): void {
    const index = this._viewDefs.findIndex((each) => each.viewId === viewId);
    if (index !== this.activeIndex) this.switchView({ index });
  }

  override switchView(options: SwitchOptions): void {
    super.switchView(options);
    if (this._rendered && this.dashletOptionsEnabled()) this.renderDashletOptions();
  }

  get #table(): ReportDataTableView | undefined {
    return this.getViews().find((view) => view instanceof ReportDataTableView);
  }

  get foldingLabel(): string {
    return this.#table?.areGroupsFolded ? 'LBL_TABLE_EXPAND' : 'LBL_TABLE_COLLAPSE';
  }

  override getChildViewEvents(child: TarvoView): Record<string, EventHandler> {
    const showLabel = () => this.$('.report-dashlet-toolbar__fold').text(app.lang.get(this.foldingLabel));
    return { ...super.getChildViewEvents(child), 'groups:fold view:after:render': showLabel };
  }

  // Loading

  /** Loads the current filters first, then the data for them. */
  override loadData(options?: LoadOptions): Promise<unknown> {
    this.source.reset();
    return super.loadData(options);
  }

  // Separate screens

  showColumns(columns = this.#table?.columns ?? [], chosen?: Column[]): void {
    const reportColumns = { dashletId: this.meta.id, columns, chosen };
    const onChange = (change: TableSettingsChange) => this.#applyColumns(change);
    openOnTop(
      { module: 'Reports', reportColumns },
      {
        view: app.componentRegistry.getViewClass('table-settings') ?? TableSettingsView,
        fullScreen: true,
        headerConfig: {
          title: app.lang.get('LBL_DISPLAY_COLUMNS'),
          save: true,
          cancel: true,
          mainMenu: false,
        },
        data: { ...reportColumns, onChange } satisfies TableSettingsData,
      },
    );
  }

  #applyColumns(change: TableSettingsChange): void {
    this.#show('dataTableView');
    this.#table?.updateTableSettings(change);
  }

  /**
   * The screen returns with what the user had entered, unless the report has other conditions now. It needs no server until they
   * apply them.
   */
  async showFilters(former?: EnteredConditions): Promise<void> {
    if (!former && !checkConnection()) return;
    const loading = Promise.all([app.areas.loadViewForUser('runtime-filters'), this.source.load()]);
    const [view] = (await awaitHere(loading)) ?? [];
    if (!view) return;
    const { runtimeOperators: operators = former?.operators, users = former?.users } =
      this.source.definition ?? {};
    const conditions = this.source.describeConditions();
    const isSame = isEqual(listFields(conditions), listFields(former?.conditions));
    const entered = isSame ? former?.entered : undefined;
    const reportConditions = { dashletId: this.meta.id, conditions, operators, users, entered };
    const areChoicesMissing = !entered && !this.source.canKeepChoices;
    const data = {
      ...reportConditions,
      isReadOnly: areChoicesMissing || !isRestSince(VERSION_WITH_CHANGES),
      areChoicesMissing,
      onApply: (changes) => this.#applyFilters(changes),
    } satisfies RuntimeFiltersData;
    openOnTop(
      { module: 'Reports', reportConditions },
      { view, fullScreen: true, headerConfig: { title: this.title, back: true, save: false }, data },
    );
  }

  async #applyFilters(changes: ConditionChange[]): Promise<boolean> {
    if (!checkConnection()) return false;
    try {
      // Another device may have changed the report's state since.
      await this.source.load();
      await this.source.changeConditions(changes);
    } catch (error) {
      // The request has shown why it failed.
      logError(error);
      return false;
    }
    this.reloadCurrentView({ forceFetch: true }).catch(logError);
    return true;
  }
}

/** Opens a separate screen of a report again after the app has closed it. */
export async function continueReport({ reportColumns, reportConditions }: Opening): Promise<void> {
  const { dashletId = '' } = reportColumns ?? reportConditions ?? {};
  const report = findReport(dashletId);
  if (!report) forgetChoices();
  else if (reportColumns) report.showColumns(reportColumns.columns, reportColumns.chosen);
  else await report.showFilters(reportConditions);
}

/** Finds the dashlet on the screen. After a sync, it's a new one. */
function findReport(id: string): ReportDashlet | undefined {
  return listShownViews()
    .filter((view) => view instanceof ReportDashlet)
    .find(({ meta }) => meta.id === id);
}

const listFields = (conditions: RuntimeCondition[] = []) =>
  conditions.map(({ module, field }) => [module, field.name]);

function isRestSince(version: string): boolean {
  const own = app.loginManager.getRestVersion();
  return versionCompare(own, version, '>=');
}
