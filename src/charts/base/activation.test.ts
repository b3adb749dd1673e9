import { expect, it } from 'vitest';
import { activatePoints, activateSlices } from './activation';
import type { ChartSeries, ChartState } from './chart-data';

function createData() {
  const state: ChartState = {};
  const data: ChartSeries[] = ['A', 'B'].map((key) => ({ key, values: [{ x: 1 }, { x: 2 }] }));
  return { state, data, read: () => data.map(({ active }) => active) };
}

it('highlights one series and resets it', () => {
  const { state, data, read } = createData();
  const { seriesActivate } = activateSlices(
    () => data,
    () => state,
  );
  seriesActivate({ seriesIndex: 1 });
  expect([read(), state.active]).toEqual([
    ['inactive', 'active'],
    [false, true],
  ]);
  seriesActivate({ series: data[1] });
  expect(read()).toEqual(['', '']);
});

it('highlights several slices', () => {
  const { state, data, read } = createData();
  const { dataSeriesActivate } = activateSlices(
    () => data,
    () => state,
  );
  dataSeriesActivate({ seriesIndex: 0 });
  dataSeriesActivate({ seriesIndex: 1 });
  expect(read()).toEqual(['active', 'active']);
});

it('highlights one point', () => {
  const { state, data } = createData();
  const { cellActivate } = activatePoints(
    () => data,
    () => state,
  );
  cellActivate({ seriesIndex: 0, pointIndex: 0 });
  cellActivate({ seriesIndex: 1, pointIndex: 1 });
  const read = () => data.map(({ values }) => values?.map(({ active }) => active));
  expect(read()).toEqual([
    ['', ''],
    ['', 'active'],
  ]);
  cellActivate({ seriesIndex: 1, pointIndex: 1 });
  expect(read()).toEqual([
    ['', ''],
    ['', ''],
  ]);
});
