import { expect, test } from 'vitest';
import { app } from '../../framework/app';
import { startApp } from '../../test-app';
import type { InnerListView } from '../list/inner-list-view';
import { multiSelectActions } from './multi-select-actions';

test.each([
  ['is offered', {}, {}, true],
  ['is not offered if the role forbids it', { export: 'no' }, {}, false],
  ['is not offered if one of the records is closed', {}, { export: 'no' }, false],
])('the export of selected records %s', (_what, ofModule, _acl, isOffered) => {
  startApp({ user: { acl: { Accounts: ofModule } } });
  const selected = app.data.createBeanCollection('Accounts', [{ id: 'a1' }, { id: 'a2', _acl }]);
  const offered = multiSelectActions.getMultiSelectActions({} as InnerListView, selected);
  expect(offered.some(({ name }) => name === 'export-action')).toBe(isOffered);
});
