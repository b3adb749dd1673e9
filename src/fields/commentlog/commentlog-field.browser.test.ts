/*
 * Runs the comment log on real screens against a fake network, from reading a long log to saving,
 * refusing and resending comments. Most tests open an opportunity with a given number of comments,
 * write through the page, and take the resulting request from the network to inspect or answer it.
 * When a request is answered matters: several tests hold the answer back while the user moves on,
 * since a comment must not get lost in between.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { FakeNetwork } from '../../framework/api/test-network';
import { app } from '../../framework/app';
import { startScreens } from '../../test-screens';

let network: FakeNetwork;

beforeEach(() => {
  network = startScreens();
});

/**
 * Each comment is a day later than the one before, so the numbers also give the order in time. The
 * days remain valid for up to 22 comments. The name in the mention has a colon and brackets of its
 * own, which must not end it early.
 */
async function open(count: number): Promise<void> {
  const records = Array.from({ length: count }, (_, index) => ({
    _module: 'CommentLog',
    _link: 'commentlog_link',
    id: `c${index}`,
    entry: `Comment ${index} on @[Accounts:42:Tools: Harbour [EU] & Sons]`,
    date_entered: `2026-01-${10 + index}T10:00:00Z`,
  }));
  app.controller.navigate('Opportunities/o1');
  await network.answer('Opportunities/o1', { id: 'o1', name: 'Oven', commentlog: { records } });
  await expect.element(page.getByText('Comment 0 on')).toBeVisible();
}

/**
 * Cuts the number out of 'Comment 11 on', where it starts at position 8. A single digit brings a
 * space along, which trim removes.
 */
const getTexts = () =>
  Array.from(document.querySelectorAll('.commentlog__text'), (text) => text.textContent?.slice(8, 10).trim());

test('shows the beginning of a long log, then all of it, in either order', async () => {
  await open(12);
  expect(getTexts()).toEqual(['0', '1', '2', '3', '4']);
  const mention = document.querySelector('.commentlog__text a');
  expect([mention?.getAttribute('href'), mention?.textContent]).toEqual([
    '#Accounts/42',
    'Tools: Harbour [EU] & Sons',
  ]);
  // Five of the twelve are shown at first, which leaves 7.
  await page.getByText('Show the next 7 comments').click();
  await page.getByRole('button', { name: 'Sort by' }).click();
  expect([getTexts().length, getTexts()[0]]).toEqual([12, '11']);
});

test('rejects an empty comment; shows any other at once and sends only the comment', async () => {
  await open(1);
  await page.getByText('Add a Comment').click();
  const input = page.getByRole('textbox');
  await page.getByText('Done').click();
  await expect.element(page.getByText('Comment Log cannot be empty')).toBeVisible();
  await userEvent.fill(input, 'New <b>');
  await page.getByText('Done').click();
  await expect.element(page.getByText('New <b>')).toBeVisible();
  const { method, body } = await network.next('Opportunities/o1');
  // What remains besides the comment must be the id alone, so no other field of the record is sent
  // along.
  const { commentlog_link, ...others } = JSON.parse(String(body));
  expect([method, others, commentlog_link.create[0].entry]).toEqual(['PUT', { id: 'o1' }, 'New <b>']);
});

test('opens a long log at the comment that the user has just written, until they close it', async () => {
  await open(12);
  const write = async (text: string) => {
    await page.getByText('Add a Comment').click();
    await userEvent.fill(page.getByRole('textbox'), text);
    await page.getByText('Done').click();
    await expect.element(page.getByText(text)).toBeInViewport();
  };
  await write('Call first');
  await page.getByText('Collapse').click();
  // Closing the log returns to the first five, so the next comment has to open it again, this time
  // in the other order.
  expect(getTexts()).toHaveLength(5);
  await page.getByRole('button', { name: 'Sort by' }).click();
  await write('Call again');
});

test('a new comment stays when the answer to an older request arrives', async () => {
  await open(1);
  const record = app.controller.layoutManager.getRecordLayout()?.getMainView()?.model;
  // Plays the answer to a read that began before the comment was saved, and so doesn't contain it.
  const read = () => record?.set({ commentlog: { records: [] } }, { method: 'read' });
  await page.getByText('Add a Comment').click();
  await userEvent.fill(page.getByRole('textbox'), 'Call first');
  await page.getByText('Done').click();
  const { answer } = await network.next('Opportunities/o1');
  read();
  await expect.poll(() => record?.getRecords('commentlog')?.pluck('entry')).toEqual(['Call first']);
  // Once the save has failed, nothing holds the comment in the log any more, and the empty list
  // from the read applies.
  await answer({}, 500);
  await expect.poll(() => record?.getRecords('commentlog')?.length).toBe(0);
});

test('gives back a comment that the server refuses, and sends it again with the same id', async () => {
  await open(1);
  const input = page.getByRole('textbox');
  const send = async () => {
    await page.getByText('Done').click();
    const { body } = await network.next('Opportunities/o1');
    return JSON.parse(String(body)).commentlog_link.create[0];
  };
  await page.getByText('Add a Comment').click();
  await userEvent.fill(input, 'Call first');
  const { id } = await send();
  await network.answer('Opportunities/o1', {}, 500);
  await expect.element(input).toHaveValue('Call first');
  await userEvent.fill(input, 'Call them first');
  // The same id marks this as the same comment despite the new text, so the log ends up with two
  // entries: the original one and this.
  expect(await send()).toMatchObject({ id, entry: 'Call them first' });
  expect(getTexts()).toHaveLength(2);
});

test('says on another screen why a comment comes back', async () => {
  await open(1);
  await page.getByText('Add a Comment').click();
  await userEvent.fill(page.getByRole('textbox'), 'First');
  await page.getByText('Done').click();
  const request = await network.next('Opportunities/o1');
  app.controller.navigate('Accounts');
  // Waits until the other screen asks for its data, so that the refusal arrives after the user has
  // left the record.
  await network.next('Accounts');
  await request.answer({}, 500);
  await expect.element(page.getByText('Internal error (500)')).toBeVisible();
});

test('gives back a refused comment after its screen was closed, and keeps the next one', async () => {
  const input = page.getByRole('textbox');
  const write = async (text: string) => {
    await page.getByText('Add a Comment').click();
    await userEvent.fill(input, text);
  };
  const save = async () => {
    await page.getByText('Done').click();
    const request = await network.next('Opportunities/o1');
    network.sent.length = 0;
    return { request, entry: JSON.parse(String(request.body)).commentlog_link.create[0].entry };
  };
  await open(1);
  await write('First');
  const { request } = await save();
  app.controller.navigate('Accounts');
  await open(1);
  await write('Second');
  // The refusal arrives while Second is still being written. First returns to the input, and
  // Second must follow once First is saved.
  await request.answer({}, 500);
  for (const text of ['First', 'Second']) {
    await expect.element(input).toHaveValue(text);
    const { request, entry } = await save();
    expect(entry).toBe(text);
    await request.answer({ id: 'o1' });
  }
  // Both comments are saved, so none may come back and the input has to close.
  await expect.element(input).not.toBeInTheDocument();
});

test.each([
  ['invalid_grant', 'the record', 'Opportunities/o1'],
  ['need_login', 'the record', 'Opportunities/o1'],
  ['invalid_grant', 'the next screen', 'Accounts'],
])(
  'if the session ends with %s, a comment returns on %s after the sign-in',
  async (error, _where, address) => {
    await open(1);
    const input = page.getByRole('textbox');
    const save = async () => {
      await page.getByText('Done').click();
      const findSaved = () => network.sent.findLast(({ method }) => method === 'PUT');
      // waitFor repeats the search while it rejects, for up to ten seconds, because other requests
      // can come before the PUT.
      return vi.waitFor(() => findSaved() ?? Promise.reject(), 10_000);
    };
    await page.getByText('Add a Comment').click();
    await userEvent.fill(input, 'Call first');
    const request = await save();
    // In the last row the user has already left the record when the session ends, so the comment
    // has to find its way back from another screen.
    if (address === 'Accounts') app.controller.navigate(address);
    await request.answer({ error }, 401);
    await expect.element(page.getByLabelText('Password')).toBeVisible();
    // Forgets the refused PUT, which save would otherwise find again instead of the new one.
    network.sent.length = 0;

    // Completes the sign-in without the form: the new token has to be in place before the screen
    // is loaded again.
    app.api.takeTokens({ access_token: 'new' });
    app.navigation.history.restore();
    app.router.refresh();
    await expect.element(input).toHaveValue('Call first');
    const { url, body } = await save();
    expect(url).toContain('Opportunities/o1');
    expect(JSON.parse(String(body)).commentlog_link.create).toMatchObject([{ entry: 'Call first' }]);
  },
);

test('on a form, saves a comment with the record', async () => {
  const log = { name: 'commentlog', type: 'commentlog', isCollection: true };
  // Adds the log to the first panel of the form, before the form is opened and reads its fields.
  app.metadata.getView('Accounts', 'edit')?.panels?.[0]?.fields.unshift(log);
  app.controller.navigate('Accounts/a1/edit');
  await network.answer('Accounts/a1', { id: 'a1', name: 'Harbour Bakery' });
  await page.getByText('Add a Comment').click();
  await expect.element(page.getByText('Done')).toBeVisible();
  await userEvent.fill(page.getByRole('textbox'), 'Call first');
  await page.getByText('Done').click();
  await expect.element(page.getByText('Call first')).toBeVisible();
  await page.getByText('Save').click();
  const { body } = await network.next('Accounts/a1');
  // The comment travels in the request that saves the record, and exactly once.
  expect(JSON.parse(String(body)).commentlog_link.create).toMatchObject([{ entry: 'Call first' }]);
});
