import type { EventHandler } from 'backbone';
import { hasReportChart, isReportDataTypeSupported } from '../../app/dashboards/dashlet-types';
import { logError } from '../../app/logger';
import { awaitHere } from '../../app/screens/await-here';
import { checkConnection } from '../../app/utils/connection';
import { app } from '../../framework/app';
import type { LoadOptions } from '../../framework/components/load-context';
import { versionCompare } from '../../framework/utils';
import type { SwitchOptions } from '../../ui/container/switcher';
import type { ViewDefinition } from '../../ui/container/view-definition';
import type { TarvoView } from '../../ui/tarvo-view';
import type { ConditionChange, RuntimeFiltersData } from '../../views/filter-editors/runtime-filters-view';
import { type DashletAction, DashletView, type DashletViewOptions } from '../base/dashlet-view';
import { ReportChartView } from './report-chart-view';
import { ReportDataTableView } from './report-data-table-view';
import { ReportSource } from './report-source';
import { type TableSettingsData, TableSettingsView } from './table-settings-view';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'report-dashlet': typeof ReportDashlet;
  }
}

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
        handler: () => this.#showFilters(),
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
        handler: () => this.#showColumns(),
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

  #showColumns(): void {
    app.controller.loadScreen({
      view: app.componentRegistry.getViewClass('table-settings') ?? TableSettingsView,
      isDynamic: true,
      fullScreen: true,
      headerConfig: { title: app.lang.get('LBL_DISPLAY_COLUMNS'), save: true, cancel: true, mainMenu: false },
      data: {
        columns: this.#table?.columns ?? [],
        dashletId: this.meta.id,
        onChange: (change) => this.#table?.updateTableSettings(change),
      } satisfies TableSettingsData,
    });
  }

  async #showFilters(): Promise<void> {
    if (!checkConnection()) return;
    const loading = Promise.all([app.areas.loadViewForUser('runtime-filters'), this.source.load()]);
    const [view] = (await awaitHere(loading)) ?? [];
    if (!view) return;
    const { runtimeOperators: operators, users } = this.source.definition ?? {};
    const data = {
      conditions: this.source.describeConditions(),
      operators,
      users,
      isReadOnly: !this.source.canKeepChoices || !isRestSince(VERSION_WITH_CHANGES),
      areChoicesMissing: !this.source.canKeepChoices,
      onApply: (changes) => this.#applyFilters(changes),
    } satisfies RuntimeFiltersData;
    app.controller.loadScreen({
      view,
      isDynamic: true,
      fullScreen: true,
      headerConfig: { title: this.title, back: true, save: false },
      data,
    });
  }

  async #applyFilters(changes: ConditionChange[]): Promise<boolean> {
    if (!checkConnection()) return false;
    try {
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

function isRestSince(version: string): boolean {
  const own = app.loginManager.getRestVersion();
  return versionCompare(own, version, '>=');
}
