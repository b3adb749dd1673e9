/*
 * Checks which copy actions are visible for documents linked to a record, depending on the drives
 * shown on the dashboards of that record's module.
 */
import { expect, test } from 'vitest';
import { app } from '../../framework/app';
import { startApp } from '../../test-app';
import { copyAllDocumentsActions } from './drive-actions';

test.each([
  ['Accounts', 'google dropbox'],
  ['Contacts', ''],
])('copies documents of %s to the cloud drives on their dashboards: "%s"', (module, providers) => {
  startApp();
  // Only Accounts has a dashboard, and it holds a dashlet for each of the two drives. Contacts has
  // none, so no action is offered there.
  const dashboards = {
    getDashboards: (wanted: { module: string }) => (wanted.module === 'Accounts' ? [{ id: 'd' }] : []),
    getDashboardDashlets: () => ['google', 'dropbox'].map((type) => ({ view: { drive_type: type } })),
  };
  Object.assign(app, { tarvo: { dashboards } });
  const document = app.data.createBean('Documents');
  Object.assign(document, { link: { bean: app.data.createBean(module) } });
  const offered = copyAllDocumentsActions.filter(({ stateHandlers }) =>
    stateHandlers?.isVisible?.({}, document),
  );
  // The provider is the last part of the name: sync-all-documents-to-google gives google.
  expect(offered.map(({ name }) => name.split('-').at(-1)).join(' ')).toBe(providers);
});
