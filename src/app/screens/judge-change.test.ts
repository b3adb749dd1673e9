import { expect, test } from 'vitest';
import { app } from '../../framework/app';
import { startApp } from '../../test-app';
import type { Change } from './judge-change';
import { LayoutManager } from './layout-manager';
import { listenToRecords } from './record-events';
import { linkRecords } from './record-linking';
import type { ScreenLayout } from './screen-layout';

type Screen = [baseType: string, module: string, values?: object, link?: string];

/** Carl works for the quay. Until now it was the harbour. */
const SCREENS: Record<string, Screen> = {
  contacts: ['list', 'Contacts'],
  'contacts of the quay': ['list', 'Contacts', undefined, 'contacts'],
  calls: ['list', 'Calls'],
  search: ['list', 'Search'],
  Carl: ['detail', 'Contacts', { id: 'carl', account_id: 'quay' }],
  'a colleague': ['detail', 'Contacts', { id: 'cora', account_id: 'quay' }],
  'a call to Carl': ['detail', 'Calls', { id: 'call', parent_id: 'carl' }],
  quay: ['detail', 'Accounts', { id: 'quay' }],
  harbour: ['detail', 'Accounts', { id: 'harbour' }],
};

/** Starts with screens that are up to date. Returns which of them will load again, and which only their tabs. */
function start() {
  const network = startApp();
  const layoutManager = new LayoutManager();
  const controller = { layoutManager, getScreenContext: () => ({}), navigate() {} };
  Object.assign(app, {
    controller,
    network: { type: 'wifi' },
    syncableViewsManager: { triggerViewSync() {} },
    syncAlertManager: { pause() {}, resume() {} },
  });
  layoutManager.init({ rootHolder: {}, recordHolder: {} } as Parameters<LayoutManager['init']>[0]);
  for (const [name, [baseType, module, values, link]] of Object.entries(SCREENS)) {
    const layout: unknown = {
      options: { baseType, link },
      module,
      model: values && app.data.createBean(module, { ...values }),
    };
    layoutManager.layoutCache.push(name, layout as ScreenLayout);
  }
  listenToRecords();
  const listOutdated = () => {
    const outdated = layoutManager.layoutCache.entries().filter(([, layout]) => layout.needLoadParams);
    return outdated.map(([name, { needLoadParams }]) => (needLoadParams === true ? name : `(${name})`));
  };
  return { network, listOutdated };
}

const around = ['a call to Carl', 'quay', 'harbour'];

test.each<[what: string, status: number, outdated: string[]]>([
  ['saved', 200, ['contacts of the quay', 'search', '(Carl)', ...around]],
  ['refused', 422, ['contacts of the quay', 'search', '(Carl)', 'a call to Carl', 'harbour']],
  ['refused because of a colleague', 409, ['contacts', 'contacts of the quay', 'search', 'Carl', ...around]],
  ['not answered', 0, ['contacts', 'contacts of the quay', 'search', 'Carl', ...around]],
  ['refused because he is gone', 404, ['contacts of the quay', 'search', '(Carl)', ...around]],
])('the screens load what a change of a contact concerns when it is %s', async (_what, status, outdated) => {
  const { network, listOutdated } = start();
  const carl = app.data.createBean('Contacts', { id: 'carl', account_id: 'harbour' });
  carl.setSyncedAttributes({ ...carl.attributes });
  carl.save({ account_id: 'quay' }, { fields: ['account_id'], handlesConflicts: true });
  const request = network.last('Contacts/carl');
  await (status
    ? request.answer({ error: status > 200 && 'code', id: 'carl' }, status)
    : request.fail('error'));
  expect(listOutdated()).toEqual(outdated);
});

test.each<[what: string, run: () => unknown, request: string, outdated: string[]]>([
  [
    'creates a contact',
    () => app.data.createBean('Contacts', { account_id: 'quay' }).save(null, { newId: 'new' }),
    'Contacts',
    ['contacts', 'contacts of the quay', 'search', 'quay'],
  ],
  [
    'deletes a contact',
    () => app.data.createBean('Contacts', { id: 'carl', account_id: 'quay' }).destroy({ wait: true }),
    'Contacts/carl',
    ['contacts of the quay', 'search', '(Carl)', 'a call to Carl', 'quay'],
  ],
  [
    'marks a contact',
    () => app.data.createBean('Contacts', { id: 'carl', account_id: 'quay' }).favorite(true),
    'Contacts/carl/favorite',
    ['contacts', 'contacts of the quay', 'search'],
  ],
])('the screens load again what it concerns when the user %s', async (_what, run, path, outdated) => {
  const { network, listOutdated } = start();
  run();
  await network.last(path).answer({ id: path === 'Contacts' ? 'new' : 'carl' });
  expect(listOutdated()).toEqual(outdated);
});

test.each<[what: string, status: number, outdated: string[]]>([
  ['made', 200, ['contacts', 'contacts of the quay', 'search', 'Carl', 'a call to Carl', 'quay']],
  ['not answered', 0, ['contacts', 'contacts of the quay', 'search', 'Carl', 'a call to Carl', 'quay']],
  [
    'refused because the quay is gone',
    404,
    ['contacts of the quay', 'search', '(Carl)', 'a call to Carl', 'quay'],
  ],
])('the screens load again what a link concerns when it is %s', async (_what, status, outdated) => {
  const { network, listOutdated } = start();
  const carl = app.data.createBean('Contacts', { id: 'carl' });
  const linking = linkRecords([carl], { parentModule: 'Accounts', parentModelId: 'quay', link: 'contacts' });
  const request = network.last('Accounts/quay/link/contacts/carl');
  await (status ? request.answer({ error: status > 200 && 'code' }, status) : request.fail('timeout'));
  if (status === 404) await network.answer('Contacts/carl?', { id: 'carl' });
  await linking;
  expect(listOutdated()).toEqual(outdated);
});

test.each<[what: string, change: Change, outdated: string[]]>([
  [
    'creates calls',
    { module: 'Calls' },
    ['calls', 'search', '(Carl)', '(a colleague)', 'a call to Carl', '(quay)', '(harbour)'],
  ],
  [
    'gets a change that was waiting',
    { module: 'Contacts', record: { id: 'carl', attributes: { account_id: 'quay' } }, kind: 'sent' },
    ['Carl', 'a call to Carl', '(quay)'],
  ],
])('the screens load again what it concerns when the server %s', (_what, change, outdated) => {
  const { listOutdated } = start();
  app.controller.layoutManager.noteChange(change);
  expect(listOutdated()).toEqual(outdated);
});
