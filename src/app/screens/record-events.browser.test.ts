import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { app } from '../../framework/app';
import { startScreens } from '../../test-screens';
import { rememberListState } from '../../views/filters/left-list-state';

const related = 'Contacts/c1/link/accounts/a1';

test.each([
  ['that the server no longer has', 'Accounts/a1', 404, '#Search'],
  ['that the user may not see at present', 'Accounts/a1', 403, '#Accounts/a1'],
  ['that was only removed from a list', related, 200, `#${related}`],
  ['that was deleted after it was removed from a list', related, 404, '#Search'],
])('Back handles a record %s', async (_which, address, status, expected) => {
  const network = startScreens();
  app.controller.navigate('Search');
  app.controller.navigate(address);
  if (address === related) await network.answer(related, { error: 'not_found' }, 404);
  await network.answer('Accounts/a1', status === 200 ? { id: 'a1' } : { error: 'refused' }, status);
  app.controller.navigate('About');
  await expect.element(page.getByText('Privacy')).toBeVisible();
  app.controller.goBack();
  expect(app.navigation.history.getCurrentUrl()).toBe(expected);
});

test.each([
  ['a module', 'Accounts', '/Accounts?'],
  ['all modules', 'Search', 'globalsearch'],
])(
  'the list of favorites in %s has a record that the user has just marked',
  async (_where, place, request) => {
    const network = startScreens();
    rememberListState(`filters:${place}:`, { filter: 'favorites' });
    const harbour = { id: 'a1', _module: 'Accounts', name: 'Harbour' };
    const getNames = () => [...document.querySelectorAll('article')].map(({ dataset }) => dataset.id);
    app.controller.navigate(place);
    await network.answer(request, { records: [{ ...harbour, id: 'a2' }], next_offset: -1 });
    await expect.poll(getNames).toEqual(['a2']);
    app.controller.navigate('Accounts/a1');
    await network.answer('Accounts/a1', harbour);
    app.controller.layoutManager.getRecordLayout()?.model?.favorite(true);
    await network.answer('Accounts/a1/favorite', { ...harbour, my_favorite: true });
    app.controller.goBack();
    await network.answer(request, { records: [harbour], next_offset: -1 });
    await expect.poll(getNames).toEqual(['a1']);
  },
);

test('Back skips the other events of a deleted series', async () => {
  const network = startScreens();
  app.controller.navigate('Search');
  app.controller.navigate('Meetings/m2');
  await network.answer('Meetings/m2', { id: 'm2', repeat_parent_id: 'm0' });
  app.controller.navigate('About');
  const event = app.data.createBean('Meetings', { id: 'm1', repeat_parent_id: 'm0' });
  event.destroy({ params: { all_recurrences: true }, wait: true });
  await network.answer('Meetings/m1', { id: 'm1' });
  app.controller.goBack();
  expect(app.navigation.history.getCurrentUrl()).toBe('#Search');
});
