import type { ViewMetadata } from '../../src/framework/metadata/metadata-types.ts';

/**
 * A list in a dashlet with tabs: the records of a module that match a filter, and a date range that the user chooses.
 */
interface Tab {
  module: string;
  /** On the dashboard of a record, the list only shows the records behind this link. */
  link: string;
  label: string;
  filters: Record<string, unknown>;
  filter_applied_to?: string;
  order_by: string;
}

const appointments = (status: string, direction: 'asc' | 'desc'): Tab[] =>
  ['Meetings', 'Calls'].map((module) => ({
    module,
    link: module.toLowerCase(),
    label: 'LBL_MODULE_NAME',
    filters: { status: { $in: [status] } },
    filter_applied_to: 'date_start',
    order_by: `date_start:${direction}`,
  }));

const tasks = (label: string, filters: Record<string, unknown>): Tab => ({
  module: 'Tasks',
  link: 'tasks',
  label,
  filters,
  order_by: 'date_due:asc',
});

const isOpen = { status: { $not_in: ['Completed', 'Deferred'] } };

const choice = (name: string, label: string, options?: string) => ({ name, label, type: 'enum', options });

export const timePeriod = [choice('selectedTimePeriod', 'LBL_TIME_PERIOD')];

/** The content and settings of dashlets, by type. */
const dashletViews: Record<string, ViewMetadata> = {
  'planned-activities': { tabs: appointments('Planned', 'asc') },
  history: {
    tabs: appointments('Held', 'desc'),
    filter: [choice('filter', 'LBL_PERIOD', 'history_filter_options')],
  },
  'active-tasks': {
    tabs: [
      tasks('LBL_DUE_NOW', { ...isOpen, date_due: { $lte: 'today' } }),
      tasks('LBL_UPCOMING', { ...isOpen, date_due: { $gt: 'today' } }),
      tasks('LBL_WITHOUT_DATE', { ...isOpen, date_due: { $empty: '' } }),
    ],
  },
  'inactive-tasks': {
    tabs: [
      tasks('LBL_DEFERRED', { status: { $in: ['Deferred'] } }),
      tasks('LBL_COMPLETED', { status: { $in: ['Completed'] } }),
    ],
  },
  bubblechart: {
    filter_duration: [choice('filter_duration', 'LBL_PERIOD', 'top10_opportunities_duration_options')],
  },
  'forecast-pareto': {
    dataset: choice('dataset', 'LBL_DATASET', 'forecasts_options_dataset'),
    group_by: choice('group_by', 'LBL_GROUP_BY', 'forecasts_chart_options_group'),
  },
  forecastdetails: { timeperiod: timePeriod },
};

export const globalViews = Object.fromEntries(
  Object.entries(dashletViews).map(([name, meta]) => [name, { meta }]),
);
