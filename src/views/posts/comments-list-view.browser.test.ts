/*
 * Runs the comments list of a post in a browser, with a fake network that answers its requests.
 * One test pages through the comments while the server's list changes, and the other moves the
 * clock to see the ages of comments change. The view gets its first comment from the post's
 * `last_comment`, so no request is needed before the first rendering.
 */
import { range } from 'lodash-es';
import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { app } from '../../framework/app';
import { startScreens } from '../../test-screens';
import { enterArea } from '../../ui/areas/area-loader';
import posts, { CommentsListView } from '.';

/** Comments with these numbers, as the server sends them. */
const write = (numbers: number[]) =>
  numbers.map((number) => ({
    id: `comment-${number}`,
    _module: 'Comments',
    data: { value: `No. ${number}` },
  }));

afterEach(() => {
  // Also restores the real clock when an expectation has failed halfway.
  vi.useRealTimers();
});

test('shows all comments, newest first, while colleagues add and delete some', async () => {
  const network = startScreens();
  enterArea(posts);
  const [last_comment] = write([30]);
  const parentModel = app.data.createBean('Activities', { id: 'a1', comment_count: 12, last_comment });
  const view = app.view.createView({ name: CommentsListView, module: 'Comments', parentModel });
  document.body.replaceChildren(view.el);
  view.render();
  const getTexts = () =>
    view
      .$('.post__text')
      .get()
      .map((text) => text.textContent);

  // The post counts 12 comments and one is loaded: 12 - 1 = 11.
  await page.getByRole('button', { name: '11 more' }).click();
  // Counts down from 31 to 21. Number 31 is newer than the last comment that the post knew.
  const newest = range(31, 20);
  await network.answer('Activities/a1/link/comments', { records: write(newest), next_offset: 11 });
  await expect.poll(getTexts).toEqual(newest.map((number) => `No. ${number}`));
  await page.getByRole('button', { name: '1 more' }).click();
  // From 31 down to 17 without 25, which the previous answer still contained. The view asks for
  // the visible comments again, so the deleted one disappears.
  const others = range(31, 16).filter((number) => number !== 25);
  await network.answer('Activities/a1/link/comments', { records: write(others), next_offset: -1 });
  await expect.poll(getTexts).toEqual(others.map((number) => `No. ${number}`));
  await expect.element(page.getByRole('button', { name: 'more' })).not.toBeInTheDocument();
});

test('keeps saying how old a comment is', () => {
  startScreens();
  enterArea(posts);
  const last_comment = { ...write([1])[0], date_entered: '2026-03-05T10:00:00Z' };
  const parentModel = app.data.createBean('Activities', { id: 'a1', last_comment });
  const view = app.view.createView({ name: CommentsListView, module: 'Comments', parentModel });
  // Rendering again creates new time elements, which must be kept up to date too. In the first
  // round the clock moves from 12:00 to 13:00, 3 hours after 10:00, and 12 - 9 = 3.
  for (const hour of [12, 15]) {
    vi.useFakeTimers({ toFake: ['Date'], now: Date.parse(`2026-03-05T${hour}:00:00Z`) });
    view.render();
    vi.setSystemTime(Date.parse(`2026-03-05T${hour + 1}:00:00Z`));
    app.liveRelativeDates.update();
    expect(view.$('time').text()).toBe(`${hour - 9} hours ago`);
  }
});
