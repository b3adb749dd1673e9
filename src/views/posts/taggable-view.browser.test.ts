import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { FakeNetwork } from '../../framework/api/fake-network';
import { app } from '../../framework/app';
import { startScreens } from '../../test-screens';
import { enterArea } from '../../ui/areas/area-loader';
import posts, { writePost } from '.';

let network: FakeNetwork;

beforeEach(() => {
  network = startScreens();
  enterArea(posts);
});

const users = ['Ann & Co', 'Anouk'].map((last_name, index) => ({
  id: `u${index}`,
  _module: 'Users',
  last_name,
  has_access: index === 0,
}));

test('a post names those who may see it, and stays open until it is saved', async () => {
  const save = vi.fn().mockRejectedValueOnce(new Error('no network')).mockResolvedValue(undefined);
  await writePost(app.data.createBean('Activities', { parent_type: 'Accounts' }), save);
  await userEvent.keyboard('Hi @an');
  await network.answer('Users', { next_offset: -1, records: users });
  await expect.element(page.getByRole('button', { name: 'Anouk' })).toBeDisabled();
  await page.getByRole('button', { name: 'Ann & Co' }).click();
  await userEvent.keyboard('!');
  const button = page.getByRole('button', { name: 'Comment' });
  await button.click();
  await button.click();
  await expect.element(button).not.toBeInTheDocument();
  expect(save).toHaveBeenCalledTimes(2);
  expect(save.mock.lastCall?.[0].get('data')).toEqual({
    value: 'Hi @[Users:u0:Ann &amp; Co]!',
    tags: [{ module: 'Users', id: 'u0', name: 'Ann & Co' }],
  });
});

test('whoever leaves while a post is saved is led no further back', async () => {
  let finish = () => {};
  const saving = new Promise<void>((resolve) => {
    finish = resolve;
  });
  await writePost(app.data.createBean('Activities'), () => saving);
  await userEvent.keyboard('Hi');
  const button = page.getByRole('button', { name: 'Comment' });
  await button.click();
  const goBack = vi.spyOn(app.controller, 'goBack');
  app.controller.handleBackButton();
  await expect.element(button).not.toBeInTheDocument();
  finish();
  await saving;
  expect(goBack).not.toHaveBeenCalled();
});
