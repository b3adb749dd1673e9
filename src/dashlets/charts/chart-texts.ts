import type { MenuEntry } from '../../charts/parts/menu';
import type { StringChanges } from '../../charts/parts/strings';
import { app } from '../../framework/app';

/** The fixed texts of charts in the user's language. */
export function getChartTexts(): StringChanges {
  const noLabel = getNoLabel();
  return {
    legend: {
      close: app.lang.get('LBL_CHART_LEGEND_CLOSE'),
      open: app.lang.get('LBL_CHART_LEGEND_OPEN'),
      noLabel,
    },
    controls: {
      close: app.lang.get('LBL_CHART_CONTROLS_CLOSE'),
      open: app.lang.get('LBL_CHART_CONTROLS_OPEN'),
    },
    tooltip: {
      amount: app.lang.get('LBL_CHART_AMOUNT'),
      count: app.lang.get('LBL_CHART_COUNT'),
      date: app.lang.get('LBL_CHART_DATE'),
      group: app.lang.get('LBL_CHART_GROUP'),
      key: app.lang.get('LBL_CHART_KEY'),
      percent: app.lang.get('LBL_CHART_PERCENT'),
    },
    noData: app.lang.get('LBL_CHART_NO_DATA'),
    noLabel,
    displayError: app.lang.get('LBL_CHART_TOO_SMALL'),
  };
}

/** The label of a group without a name. */
export const getNoLabel = () => app.lang.get('LBL_CHART_UNDEFINED');

/** The label of an option above a chart. Charts identify it by its English name. */
export const getOptionName = ({ key }: MenuEntry) => app.lang.get(`LBL_CHART_${key}`.toUpperCase());
