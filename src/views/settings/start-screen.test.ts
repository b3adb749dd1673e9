/*
 * Checks that a stored start screen survives reading and composing, and which dashlets are
 * offered, with one fake dashboard.
 */
import { beforeEach, expect, test } from 'vitest';
import { app } from '../../framework/app';
import { startApp } from '../../test-app';
import { composeStartScreen, getStartScreenFields, parseStartScreen } from './start-screen';

beforeEach(() => {
  startApp();
  Object.assign(app.supportedFeatures, { calendar: false, dashboards: true });
  const dashlets = [{ id: '812', view: {} }];
  const dashboards = {
    getDashboards: () => [{ id: 'd1', get: () => 'Sales' }],
    getDashboardDashlets: () => dashlets,
    getDashletTitle: () => 'Pipeline',
  };
  Object.assign(app, { tarvo: { dashboards } });
});

// `Dashboards:d1` gets `-1` as its dashlet when read, and composing drops that again. The unknown
// dashboard `gone` leads to the configured default instead of a partial choice.
test.each([
  ['Modules:Accounts', 'Modules:Accounts'],
  ['Dashboards:d1:812', 'Dashboards:d1:812'],
  ['Dashboards:d1', 'Dashboards:d1'],
  ['Dashboards:gone', 'Search'],
])('the stored start screen %s is shown as %s', (stored, expected) => {
  expect(composeStartScreen(parseStartScreen(stored))).toBe(expected);
});

test('offers all dashlets before single ones', () => {
  // The dashlet is the last part, so its field comes last.
  const dashlets = getStartScreenFields(parseStartScreen('Dashboards:d1')).at(-1);
  expect(dashlets?.options).toEqual([
    ['-1', 'LBL_ALL_DASHLETS'],
    ['812', 'Pipeline'],
  ]);
});
