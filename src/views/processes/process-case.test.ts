import { expect, test } from 'vitest';
import { app } from '../../framework/app';
import { describeAction, listFormFields, readCase } from './process-case';

const waiting = {
  flowId: 'f1',
  inboxId: 'i1',
  taskContinue: true,
  buttons: [
    { event: 'case:reject', label: 'No' },
    { event: 'case:delegate', label: 'Pass on' },
    { event: 'constructor', label: 'Odd' },
    { event: 'case:route', label: 'Next' },
  ],
  title: { process: 'Discounts', activity: 'Check' },
  flow: { cas_flow_status: 'form', cas_id: 7, cas_index: 2, cas_korvel_module: 'Quotes' },
};

test("offers the actions that the app supports, in the server's order, while the process waits", () => {
  const { actions, status } = readCase(waiting);
  expect([status, ...actions.map(({ name, label }) => `${name}: ${label}`)]).toEqual([
    'FORM',
    'Reject: No',
    'Route: Next',
  ]);
  expect(readCase(undefined)).toMatchObject({ status: '', actions: [], required: [] });
});

test('a group with a field that the process requires is on the form', () => {
  Object.assign(app, { metadata: { getDropdownViews: () => null } });
  const address = { name: 'address', fields: ['street', { name: 'city' }] };
  const shown = listFormFields(
    readCase({ required: ['city'] }),
    [address, { name: 'tag' }],
    [{ name: 'name' }],
  );
  expect(shown).toEqual([{ name: 'name' }, address]);
});

test("values of the record can't override the server's keys, and only routing continues the process", () => {
  const processCase = readCase(waiting);
  const [reject, route] = processCase.actions.map((action) =>
    describeAction(processCase, action, {
      name: 'Offer',
      cas_id: 1,
      taskContinue: 'x',
      frm_action: 'Approve',
    }),
  );
  const keys = { name: 'Offer', idFlow: 'f1', idInbox: 'i1', taskName: 'Check', cas_id: 7, cas_index: 2 };
  expect(reject).toMatchObject({ ...keys, frm_action: 'Reject' });
  expect(reject).not.toHaveProperty('taskContinue', true);
  expect(route).toMatchObject({ ...keys, frm_action: 'Route', taskContinue: true });
});
