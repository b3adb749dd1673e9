import { mapValues } from 'lodash-es';
import type { ChartSeries } from '../../charts/base/chart-data';
import { membersOf } from '../../framework/utils/members';
import { DonutChartDashlet, type DonutChartOptions, type SliceTap } from '../charts/donut-chart-dashlet';
import { buildAddress } from './docusign';
import { type EnvelopeStatus, getEnvelopeStatuses } from './envelope-statuses';

/** The total number of envelopes, and the number in each status. */
type EnvelopeCounts = Partial<Record<'all' | EnvelopeStatus, number>>;

export interface EnvelopeOverviewOptions extends DonutChartOptions {
  /** Whose envelopes to count. */
  scope: { recordModule: string; recordId?: string };
  onStatusClick(status: EnvelopeStatus): void;
}

/** Shows the number of envelopes in each status. */
export class EnvelopeOverview extends DonutChartDashlet<EnvelopeCounts> {
  declare options: EnvelopeOverviewOptions;

  override async fetchData(): Promise<EnvelopeCounts> {
    return mapValues(
      membersOf(await this.apiCall('create', buildAddress('stats'), this.options.scope)),
      Number,
    );
  }

  override getTotal({ all = 0 }: EnvelopeCounts): number {
    return all;
  }

  override getSlices(counts: EnvelopeCounts): ChartSeries[] {
    return getEnvelopeStatuses()
      .filter(({ status }) => counts[status])
      .map(({ status, text, color }) => ({ key: text, value: counts[status], color }));
  }

  override onSegmentClick(...[, { series }]: SliceTap): void {
    const row = getEnvelopeStatuses().find(({ text }) => text === series.key);
    if (row) this.options.onStatusClick(row.status);
  }
}
