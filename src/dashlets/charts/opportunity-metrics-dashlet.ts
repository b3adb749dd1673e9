import type { ChartSeries } from '../../charts/base/chart-data';
import { app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';
import { DonutChartDashlet } from './donut-chart-dashlet';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'opportunity-metrics': typeof OpportunityMetricsDashlet;
  }
}

/** The deals of a customer, by outcome. */
type Outcomes = Record<string, unknown>;

/** Shows how many deals with a customer were won, were lost, and are still open. */
export class OpportunityMetricsDashlet extends DonutChartDashlet<Outcomes> {
  override async fetchData(): Promise<Outcomes> {
    const { module = '', id } = this.options.parentModel ?? {};
    return membersOf(await this.apiCall('read', app.api.buildURL(module, 'opportunity_stats', { id })));
  }

  override getSlices(outcomes: Outcomes): ChartSeries[] {
    const labels = app.lang.getAppListStrings('opportunity_metrics_dom');
    return Object.entries(outcomes).map(([outcome, figures]) => ({
      key: labels[outcome] ?? outcome,
      value: Number(membersOf(figures).count ?? 0),
      classes: outcome === 'won' || outcome === 'lost' ? outcome : 'active',
    }));
  }
}
