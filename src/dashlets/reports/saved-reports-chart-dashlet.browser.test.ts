import { expect, test } from 'vitest';
import { app } from '../../framework/app';
import { setDashboard, startDashlets } from '../test-dashboard';

const answer = {
  reportData: { module: 'Opportunities', group_defs: [] },
  chartData: {
    properties: [{ type: 'vertical group by chart' }],
    label: ['High', 'Low'],
    values: [
      { label: 'New', values: [3, 1] },
      { label: 'Won', values: [4, 2] },
    ],
  },
};

/** How many bars have a place of their own. */
const getPlaces = () => {
  const starts = [...document.querySelectorAll('.fv-bar')].map((bar) => bar.getBoundingClientRect().left);
  return new Set(starts.map(Math.round)).size;
};

test.each([
  ['on each other', {}, 2],
  ['beside each other, as the administrator has set', { stacked: '0', margin: { left: 30 } }, 4],
])('the bars of a report stand %s', async (_how, settings, places) => {
  const network = startDashlets();
  const view = { type: 'saved-reports-chart', label: 'Deals', saved_report_id: 'r1', ...settings };
  setDashboard([{ id: 'x', view }], 'Accounts');
  app.controller.navigate('Accounts/a1/Dashboards/d1/x');
  await network.answer('Accounts/a1', { id: 'a1', name: 'Harbour Bakery' });
  await network.answer('Reports/r1/chart', answer);
  await expect.poll(getPlaces).toBe(places);
});
