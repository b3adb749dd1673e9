import { beforeEach, expect, it, vi } from 'vitest';
import { app } from '../../framework/app';
import { TarvoView } from '../../ui/tarvo-view';
import { openField, setUpFields } from '../test-field';

class RuleView extends TarvoView {}
class RuleForm extends TarvoView {}

beforeEach(() => {
  setUpFields();
  app.componentRegistry.registerComponent({ baseType: 'recurrence-detail', cmp: RuleView });
  app.componentRegistry.registerComponent({ baseType: 'recurrence-edit', cmp: RuleForm });
});

it.each<[string, { isCreate?: boolean; isParentRecurrence?: boolean }, string | undefined, unknown[]]>([
  ['a new meeting can become a series', { isCreate: true }, 'none', [RuleForm]],
  ['a series can be changed as a whole', { isParentRecurrence: true }, 'Weekly', [RuleForm]],
  ['one meeting of a series only shows the rule', {}, 'Weekly', [RuleView]],
  ['a single meeting cannot become a series', {}, '', []],
])('%s', async (_rule, { isCreate, isParentRecurrence }, repeat_type, opened) => {
  const loadScreen = vi.fn();
  Object.assign(app, { controller: { loadScreen } });
  const field = openField('edit', { name: 'recurrence', type: 'recurrence' }, { repeat_type }, { isCreate });
  field.context.set({ isParentRecurrence });
  field.$('.field__pick').trigger('click');
  await expect.poll(() => loadScreen.mock.calls.map(([screen]) => screen.view)).toEqual(opened);
});
