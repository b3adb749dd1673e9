/*
 * Runs field rules in real lists of accounts and reads the effect from the page. The setup gives
 * the module one rule for viewing and one for editing, both triggered by the status. The tests
 * then count how often a city or a number of employees is visible.
 */
import { beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { korvelLogicPlugin } from '../../app/field-rules/korvel-logic-plugin';
import { app } from '../../framework/app';
import { PluginManager } from '../../framework/records/plugin-manager';
import { InnerListView } from './inner-list-view';
import { answerPage, makeAccounts, openList, setUpLists } from './test-list';

beforeEach(() => {
  setUpLists();
  app.plugins = new PluginManager();
  app.plugins.register('KorvelLogic', 'view', korvelLogicPlugin);
  app.componentRegistry.registerComponent({ baseType: 'inner-list', cmp: InnerListView });
  // The target is visible while the status is New. With onload, the rule applies to the first
  // values too, not just to later changes.
  const rule = (hooks: string[], target: string) => ({
    hooks,
    triggerFields: ['status'],
    onload: true,
    actions: [{ action: 'SetVisibility', params: { target, value: 'equal($status, "New")' } }],
  });
  // Only the first rule may act in a list. With one record Closed, Porto is left once, but 1,200
  // still appears twice because its rule has just the edit hook.
  Object.assign(app.metadata.getModule('Accounts') ?? {}, {
    dependencies: [rule(['view'], 'city'), rule(['edit'], 'employees')],
  });
});

test('hides fields according to the rules for lists, and updates them when the record changes', async () => {
  const list = await openList();
  expect(list.context.get('fields')).toContain('status');
  answerPage(makeAccounts(2));
  await expect.poll(() => page.getByText('Porto').elements()).toHaveLength(2);
  list.collection.at(0)?.set('status', 'Closed');
  await expect.poll(() => page.getByText('Porto').elements()).toHaveLength(1);
  expect(page.getByText('1,200').elements()).toHaveLength(2);
  list.collection.at(0)?.set('status', 'New');
  await expect.poll(() => page.getByText('Porto').elements()).toHaveLength(2);
});

test('ignores the rules in a list for picking records', async () => {
  const list = await openList({ korvelLogicEnabled: false });
  // Both records are Closed, so an active rule would hide both cities.
  answerPage(makeAccounts(2).map((account) => ({ ...account, status: 'Closed' })));
  await expect.poll(() => page.getByText('Porto').elements()).toHaveLength(2);
  expect(list.fieldStates).toBeUndefined();
});
