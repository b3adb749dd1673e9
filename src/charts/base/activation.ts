import type { Activity, ChartSeries, ChartState } from './chart-data';

interface Chosen {
  series?: ChartSeries;
  seriesIndex?: number;
  pointIndex?: number;
}

/** Highlights series. Only changes their flags; the caller has to redraw the chart. */
export interface Activation {
  setActiveState(series: ChartSeries, activity: Activity): void;
  clearActive(activity?: Activity): void;
  /** Highlights one series, or resets all of them. */
  seriesActivate(chosen: Chosen): void;
  /** Does the same for a click in the plot. */
  dataSeriesActivate(chosen: Chosen): void;
}

export interface PointActivation extends Activation {
  /** Highlights one point. */
  cellActivate(chosen: Chosen): void;
}

export const isActive = ({ active }: { active?: Activity }) => active === 'active';

/** For charts with one element per series. Several can be active. */
export function activateSlices(getData: () => ChartSeries[], getState: () => ChartState): Activation {
  const activation = createActivation(getData, getState, (series, activity) => {
    series.active = activity;
  });
  return {
    ...activation,
    dataSeriesActivate(chosen) {
      const data = getData();
      const series = findSeries(data, chosen);
      if (!series) return;
      series.active = isActive(series) ? 'inactive' : 'active';
      const others = data.some(isActive) ? 'inactive' : '';
      for (const each of data) if (!isActive(each)) each.active = others;
    },
  };
}

/** For charts with one element per point. */
export function activatePoints(getData: () => ChartSeries[], getState: () => ChartState): PointActivation {
  const activation = createActivation(getData, getState, (series, activity) => {
    series.active = activity;
    for (const point of series.values ?? []) point.active = activity;
  });
  return {
    ...activation,
    cellActivate({ seriesIndex = -1, pointIndex = -1 }) {
      const point = getData()[seriesIndex]?.values?.[pointIndex];
      if (!point) return;
      const becomesActive = !isActive(point);
      activation.clearActive();
      point.active = becomesActive ? 'active' : '';
    },
  };
}

function createActivation(
  getData: () => ChartSeries[],
  getState: () => ChartState,
  setActiveState: (series: ChartSeries, activity: Activity) => void,
): Activation {
  function clearActive(activity: Activity = ''): void {
    for (const series of getData()) setActiveState(series, activity);
    delete getState().active;
  }
  function seriesActivate(chosen: Chosen): void {
    const series = findSeries(getData(), chosen);
    if (!series) return;
    const becomesActive = !isActive(series);
    clearActive(becomesActive ? 'inactive' : '');
    if (becomesActive) setActiveState(series, 'active');
    getState().active = getData().map(isActive);
  }
  function dataSeriesActivate(chosen: Chosen): void {
    const series = findSeries(getData(), chosen);
    if (series && isActive(series)) clearActive();
    else seriesActivate(chosen);
  }
  return { setActiveState, clearActive, seriesActivate, dataSeriesActivate };
}

const findSeries = (data: ChartSeries[], { series, seriesIndex = -1 }: Chosen) => series ?? data[seriesIndex];
