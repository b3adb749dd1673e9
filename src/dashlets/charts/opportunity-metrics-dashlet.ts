import type { ChartSeries } from '../../charts/base/chart-data';
import { app } from '../../framework/app';
import { DonutChartDashlet } from './donut-chart-dashlet';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'opportunity-metrics': typeof OpportunityMetricsDashlet;
  }
}

/** The deals of a customer by how they ended. */
type Outcomes = Record<string, { amount_usdollar?: unknown; count?: number }>;

/** Shows how many deals with a customer were won, were lost, and are still open. */
export class OpportunityMetricsDashlet extends DonutChartDashlet<Outcomes> {
  override fetchData(): Promise<Outcomes> {
    const { module = '', id } = this.options.parentModel ?? {};
    return this.apiCall('read', app.api.buildURL(module, 'opportunity_stats', { id }));
  }

  override getSlices(outcomes: Outcomes): ChartSeries[] {
    const labels = app.lang.getAppListStrings('opportunity_metrics_dom');
    return Object.entries(outcomes).map(([outcome, { count = 0 }]) => ({
      key: labels[outcome] ?? outcome,
      value: count,
      classes: outcome === 'won' || outcome === 'lost' ? outcome : 'active',
    }));
  }
}
