/*
 * Types, saves and discards posts in a real browser, with a fake network that answers the searches
 * for colleagues. The tests pass their own `save` function to `writePost`, so each decides whether
 * and when saving succeeds. Their posts have the same module and no id, so they share one place
 * for drafts: a draft that was neither saved nor discarded could turn up in the next post.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { FakeNetwork } from '../../framework/api/test-network';
import { app } from '../../framework/app';
import { startScreens } from '../../test-screens';
import { enterArea } from '../../ui/areas/area-loader';
import posts, { writePost } from '.';

const OPTIONS = { fields: ['data'] };

let network: FakeNetwork;

beforeEach(() => {
  network = startScreens();
  enterArea(posts);
});

/**
 * The first name contains a character that HTML escapes, and only the first user has access. Both
 * names match the typed "an".
 */
const users = ['Ann & Co', 'Anouk'].map((last_name, index) => ({
  id: `u${index}`,
  _module: 'Users',
  last_name,
  has_access: index === 0,
}));

test('a post mentions colleagues with access, and stays open until it is saved', async () => {
  // The first attempt fails and the second succeeds, hence the two clicks on the button below.
  const save = vi.fn().mockRejectedValueOnce(new Error('no network')).mockResolvedValue(undefined);
  writePost(app.data.createBean('Activities', { parent_type: 'Accounts' }), save, OPTIONS);
  // Two letters after "@" are the minimum for a search.
  await userEvent.keyboard('Hi @an');
  await network.answer('Users', { next_offset: -1, records: users });
  await expect.element(page.getByRole('button', { name: 'Anouk' })).toBeDisabled();
  // While another name is searched, nobody is offered.
  await userEvent.keyboard('n');
  await expect.element(page.getByRole('button', { name: 'Anouk' })).not.toBeInTheDocument();
  await userEvent.keyboard('{Backspace}');
  await network.answer('Users', { next_offset: -1, records: users });
  await page.getByRole('button', { name: 'Ann & Co' }).click();
  await userEvent.keyboard('!');
  const button = page.getByRole('button', { name: 'Comment' });
  await button.click();
  await button.click();
  await expect.element(button).not.toBeInTheDocument();
  expect(save).toHaveBeenCalledTimes(2);
  // The name is escaped within the text, but not in the list of tags.
  expect(save.mock.lastCall?.[0].get('data')).toEqual({
    value: 'Hi @[Users:u0:Ann &amp; Co]!',
    tags: [{ module: 'Users', id: 'u0', name: 'Ann & Co' }],
  });
});

test('a long post scrolls with the marks of its names, and the list of names covers no typed line', async () => {
  writePost(app.data.createBean('Activities'), async () => {}, OPTIONS);
  const [view, paper, input] = ['.view__taggable', '.taggable__paper', '.taggable__input'].map((part) =>
    document.querySelector<HTMLElement>(part),
  );
  // The keyboard of a phone leaves little space.
  view?.style.setProperty('height', '250px');
  /** The height of what is out of sight below. */
  const getRest = () => (paper ? paper.scrollHeight - paper.scrollTop - paper.clientHeight : Number.NaN);
  // The second round starts with a text that already contains a name and is longer than the
  // screen.
  for (const _time of [1, 2]) {
    await userEvent.keyboard(`${'{Enter}'.repeat(9)}@an`);
    await network.answer('Users', { next_offset: -1, records: users });
    const name = page.getByRole('button', { name: 'Ann & Co' });
    await expect.element(name).toBeVisible();
    // Without the paper element the rest is `NaN`, which isn't less than 20, so the test fails
    // instead of passing by accident.
    await expect.poll(getRest).toBeLessThan(20);
    await name.click();
  }
  await userEvent.keyboard('{Enter}');
  await expect.poll(getRest).toBeLessThan(20);
  // The input is as high as its text and doesn't scroll itself; the paper around it does.
  expect([input?.scrollTop, input?.scrollHeight]).toEqual([0, input?.clientHeight]);
  await page.getByRole('button', { name: 'Comment' }).click();
});

test('a post stays open while it is saved, and is discarded only when the user says so', async () => {
  // The promise runs its callback at once, so `fail` already rejects it when the test calls it.
  let fail = (_error: Error) => {};
  const saving = new Promise<void>((_resolve, reject) => {
    fail = reject;
  });
  const write = () => writePost(app.data.createBean('Activities'), () => saving, OPTIONS);
  const input = page.getByRole('textbox');
  write();
  await userEvent.keyboard('Hi');
  await page.getByRole('button', { name: 'Comment' }).click();
  // The save is still pending here, so going back must not close the screen.
  app.controller.handleBackButton();
  await expect.element(input).toBeInTheDocument();
  fail(new Error('no network'));
  // The first question is answered with no, which keeps the post, and the second with yes, which
  // discards it.
  const answers = [false, true];
  app.dialogs.showConfirm = async () => answers.shift() ?? false;
  // The screen accepts input again once the failure has been handled. Only then does the test go
  // back.
  await expect.poll(() => input.element().closest('[inert]')).toBeNull();
  app.controller.goBack();
  await expect.poll(() => answers).toHaveLength(1);
  await expect.element(input).toHaveValue('Hi');
  app.controller.goBack();
  await expect.element(input).not.toBeInTheDocument();
  // Same place as before: a draft that had survived would bring back "Hi".
  write();
  await expect.element(input).toHaveValue('');
});
