/*
 * Checks how a report source copes with slow, failed and absent connections. A fake network holds
 * each request until the test answers it, so the tests decide in which order responses arrive.
 */
import { expect, test } from 'vitest';
import { app } from '../../framework/app';
import { startApp } from '../../test-app';
import { ReportSource } from './report-source';

test('keeps the filters that the user changed when an older response arrives late', async () => {
  const network = startApp();
  Object.assign(app, { network: { type: 'wifi' } });
  // With `runtime: 1` the filter counts as changeable. Without it, `load` would request no stored
  // filters and there would be no late response.
  const condition = { name: 'status', runtime: 1, qualifier_name: 'is', input_name0: 'New' };
  const report = new ReportSource({
    reportId: 'r1',
    filtersDef: { Filter_1: { operator: 'AND', 0: condition } },
  });
  const loading = report.load();
  const older = network.last('last_states');
  await network.last('filter').answer({});
  const changing = report.changeConditions([{ operator: 'is', value: 'Closed' }]);
  const change = network.last('last_states');
  const answer = String(change.body);
  await change.answer(JSON.parse(answer).values);
  await changing;
  // The change raised the counter from 0 to 1 after this request had noted 0, so its 'New' is
  // dropped.
  await older.answer(JSON.parse(answer.replace('Closed', 'New')).values);
  await loading;
  expect(report.describeConditions()).toMatchObject([{ value: 'Closed' }]);
});

test('loads what was missing while the phone had no connection, or when a request failed', async () => {
  const network = startApp();
  const report = new ReportSource({ reportId: 'r1' });
  Object.assign(app, { network: { type: 'none' } });
  await report.load();
  Object.assign(app, { network: { type: 'wifi' } });
  const loading = report.load();
  await network.last('filter').answer({}, 503);
  await loading;
  // The 503 cleared the remembered load, so this call sends a new request.
  const repeated = report.load();
  await network.last('filter').answer({ users: { max: 'Max' } });
  await repeated;
  expect(report.definition).toEqual({ users: { max: 'Max' } });
});
