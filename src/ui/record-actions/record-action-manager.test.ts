/*
 * Checks how actions are chosen, merged, ordered and run, without the app's real actions. The
 * built-in list is empty, so the actions come from the test itself, from the extensions' list or
 * from the view. The account is a new record with the status "New" for each test, and its status
 * decides the calculated states.
 */
import { beforeEach, describe, expect, it, test, vi } from 'vitest';
import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { setUpApp } from '../../framework/records/test-app';
import type { RecordAction } from './record-action';
import { recordActionManager } from './record-action-manager';

const types = ['context-menu'];
let account: TarvoBean;
let custom: RecordAction[];

beforeEach(() => {
  setUpApp();
  account = app.data.createBean('Accounts', { id: 'a1', status: 'New' });
  custom = [];
  // The function reads the variable at each call, so a test can assign its own list after this
  // setup.
  Object.assign(app, {
    builtInActions: { buildRecordActions: () => [] },
    customizationApi: { getCustomActions: () => custom },
  });
});

describe('the actions of one place', () => {
  // Each case has a title, the actions and the expected names in order, with the label after a
  // colon if there is one. In the last case the first "a" keeps its rank 3 but takes the label of
  // the first custom "a". It therefore follows "b" with rank 2, and "late" is dropped.
  const cases: [string, RecordAction[], string][] = [
    [
      'are sorted by rank, the ones without a rank last',
      [
        { name: 'a', types },
        { name: 'b', types, rank: 2 },
        { name: 'c', types, rank: 1 },
        { name: 'd', types },
      ],
      'c b a d',
    ],
    [
      'are limited to the place and the module',
      [
        { name: 'a', types: ['toolbar'] },
        { name: 'b', types, modules: ['Leads'] },
        { name: 'c', types, modules: ['Accounts'] },
      ],
      'c',
    ],
    [
      "have unique names, with an extension's overrides",
      [
        { name: 'a', types, label: 'own', rank: 3 },
        { name: 'b', types, rank: 2 },
        { name: 'a', types, label: 'custom', custom: true },
        { name: 'a', types, label: 'late', custom: true },
      ],
      'b a:custom',
    ],
  ];

  it.each(cases)('%s', (_name, actions, expected) => {
    const processed = recordActionManager.processRecordActions({
      actions,
      view: {},
      model: account,
      type: 'context-menu',
    });
    expect(processed.map(({ name, label }) => [name, label].filter(Boolean).join(':')).join(' ')).toBe(
      expected,
    );
  });

  test("get their states for the record unless these are fixed, and don't change the definition", () => {
    const isVisible = vi.fn((_view: unknown, record: TarvoBean) => record.get('status') === 'New');
    // The handler would enable the action for a new account, but the fixed false wins, because
    // handlers only fill in states that aren't set.
    const action: RecordAction = {
      name: 'a',
      types,
      stateHandlers: { isVisible, isEnabled: isVisible },
      isEnabled: false,
    };
    const request = { actions: [action], view: {}, model: account, type: 'context-menu' };
    expect(recordActionManager.processRecordActions(request)).toMatchObject([
      { isVisible: true, isEnabled: false },
    ]);
    // The same definition is processed again. If the first run had stored its result there, the
    // action would still be visible now.
    account.set('status', 'Old');
    expect(recordActionManager.processRecordActions(request)).toMatchObject([{ isVisible: false }]);
    expect(action).not.toHaveProperty('isVisible');
  });
});

test('a view can offer its own actions, and decides which ones are visible', () => {
  custom = [{ name: 'custom', types, custom: true }];
  const getNames = (view: object) =>
    recordActionManager
      .getRecordActions({ view, model: account, type: 'context-menu' })
      .map(({ name }) => name);
  expect(getNames({})).toContain('custom');
  // The two actions are opposites: "own" is visible but disabled, and "hidden" is invisible but
  // enabled by default. The view's list also replaces the extension's action.
  const contextMenuActions: RecordAction[] = [
    { name: 'own', types, isEnabled: false },
    { name: 'hidden', types, isVisible: false },
  ];
  expect(getNames({ contextMenuActions })).toEqual(['own']);
  // The view's own check replaces the one for visibility. It asks for enabled actions here, so the
  // result is reversed.
  expect(
    getNames({ contextMenuActions, isActionVisible: (action: RecordAction) => action.isEnabled }),
  ).toEqual(['hidden']);
});

test("an action that needs the server doesn't run without a connection", () => {
  const show = vi.fn();
  Object.assign(app, { alert: { show }, network: { type: 'none' } });
  const handler = vi.fn();
  recordActionManager.callAction({ name: 'a', handler, isOnlineOnly: true }, 1);
  expect(handler).not.toHaveBeenCalled();
  expect(show).toHaveBeenCalledWith('record-action', expect.objectContaining({ level: 'warning' }));
  // Without the online flag the action runs even though the network is still "none", and it gets
  // both arguments.
  recordActionManager.callAction({ name: 'a', handler }, 1, 2);
  expect(handler).toHaveBeenCalledWith(1, 2);
  // A missing action is ignored and must not throw.
  recordActionManager.callAction(undefined);
});
