import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import type { FakeNetwork } from '../../framework/api/test-network';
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

/** Returns the number of distinct bar positions. */
const getPlaces = () => {
  const starts = [...document.querySelectorAll('.fv-bar')].map((bar) => bar.getBoundingClientRect().left);
  return new Set(starts.map(Math.round)).size;
};

async function openReport(network: FakeNetwork, settings: object): Promise<void> {
  const view = { type: 'saved-reports-chart', label: 'Deals', saved_report_id: 'r1', ...settings };
  setDashboard([{ id: 'x', view }], 'Accounts');
  app.controller.navigate('Accounts/a1/Dashboards/d1/x');
  await network.answer('Accounts/a1', { id: 'a1', name: 'Harbour Bakery' });
  await network.answer('Reports/r1/chart', answer);
}

test.each([
  ['on each other', {}, 2],
  ['beside each other, as the administrator has set', { stacked: '0', margin: { left: 30 } }, 4],
])('the bars of a report stand %s', async (_how, settings, places) => {
  await openReport(startDashlets(), settings);
  await expect.poll(getPlaces).toBe(places);
});

test("shows the options above a chart in the user's language", async () => {
  const network = startDashlets();
  Object.assign(app.metadata.getStrings('app_strings'), { LBL_CHART_STACKED: 'Gestapelt' });
  await openReport(network, { show_controls: '1' });
  await expect.element(page.getByText('Gestapelt')).toBeVisible();
});
