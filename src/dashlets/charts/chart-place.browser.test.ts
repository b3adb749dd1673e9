import { expect, test } from 'vitest';
import { loadCharts } from '../../charts/load-charts';
import { startScreens } from '../../test-screens';
import { ChartPlace } from './chart-place';

test('hides the tooltip when the chart gets another size, because its parts move', async () => {
  startScreens();
  const element = document.createElement('div');
  element.className = 'fv-chart';
  element.style.cssText = 'width: 360px; height: 600px';
  document.body.append(element);
  const place = new ChartPlace();
  place.moveTo(element);
  const charts = await loadCharts();
  place.draw(charts, charts.charts.pieChart(), { data: [{ key: 'Won', value: 3 }] });
  const hover = new MouseEvent('mouseover', { bubbles: true, clientX: 180, clientY: 300 });
  element.querySelector('.fv-slice .fv-base')?.dispatchEvent(hover);
  expect(document.querySelector('.xy-tooltip')).not.toBeNull();
  element.style.cssText = 'width: 600px; height: 360px';
  await expect.poll(() => document.querySelector('.xy-tooltip')).toBeNull();
});
