import { isEqual } from 'lodash-es';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import { membersOf } from '../../framework/utils/members';
import type { ReportAnswer } from './report-answer';
import type { ReportViewOptions } from './report-data-table-view';
import { SavedReportsChartDashlet } from './saved-reports-chart-dashlet';

/** The chart of a report that also has a table. It uses the filters that the user selected. */
export class ReportChartView extends SavedReportsChartDashlet {
  declare options: ReportViewOptions;

  override get reportId(): string {
    return this.options.source.id;
  }

  /** An extension says it once for all reports. A dashlet of its own in place of the app's may not have this method. */
  override getFiscalStartDate(): string | undefined {
    const { prototype } =
      app.componentRegistry.getViewClass('saved-reports-chart') ?? SavedReportsChartDashlet;
    return prototype.getFiscalStartDate?.call(this);
  }

  override getChoice(): object {
    return { ...super.getChoice(), conditions: this.options.source.filtersDef };
  }

  /** Without a connection, the report's own conditions may be unknown. */
  override fitsChoice(answer: ReportAnswer): boolean {
    const { filtersDef } = this.options.source;
    return !filtersDef || isEqual(answer.filtersDef, filtersDef);
  }

  override async fetchReport(): Promise<ReportAnswer> {
    const { source } = this.options;
    await source.load();
    const { chartType } = this.settings;
    const { state, filtersDef } = source;
    const url = app.api.buildURL('Reports', 'chart', { id: source.id });
    const query: Attributes = { ...state, filtersDef, ...this.#getOrder(), chartType };
    // Servers read the order under one of these two names.
    query.summaryOrderBy = query.orderBy;
    // The chart checks each number when it draws it.
    const answer = (await this.apiCall('create', url, query)) as ReportAnswer;
    return { ...answer, filtersDef };
  }

  /** The chart can have its own sort order. */
  #getOrder(): object {
    const { chartPrimaryOrderBy, chartSecondaryOrderBy, isBarChart } = this.settings;
    const { groupDefs } = this.options.source.state ?? {};
    const hasSeries = isBarChart && Array.isArray(groupDefs) && groupDefs.length > 1;
    const primary = readOrder(chartPrimaryOrderBy);
    const secondary = hasSeries ? readOrder(chartSecondaryOrderBy) : [];
    const orderBy = [...primary, ...secondary];
    if (orderBy.length === 0) return {};
    return { orderBy, multipleOrderBy: secondary.length > 0 || undefined };
  }
}

function readOrder(given: unknown): object[] {
  if (!Array.isArray(given) || given.length === 0) return [];
  const order = membersOf(given[0]);
  return [{ ...order, sort_dir: order.sort_dir === 'asc' ? 'a' : 'd' }];
}
