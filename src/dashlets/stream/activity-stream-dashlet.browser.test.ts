import { range } from 'lodash-es';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { app } from '../../framework/app';
import { saveOnce } from '../../framework/records/save-once';
import { setDashboard, startDashlets } from '../test-dashboard';

test('the stream has what was posted elsewhere: on a record, or by colleagues since yesterday', async () => {
  const network = startDashlets();
  const answerPosts = async (...texts: string[]) => {
    const records = texts.map((value) => ({ id: value, activity_type: 'post', data: { value } }));
    await network.answer('/Activities?', { records, next_offset: -1 });
    for (const text of texts) await expect.element(page.getByText(text)).toBeVisible();
  };
  app.controller.navigate('Activities');
  await answerPosts('Good morning');
  app.controller.navigate('About');
  const posting = saveOnce(app.data.createBean('Activities', { parent_id: 'a1' }), { fields: ['parent_id'] });
  await network.answer('Activities', { id: 'p2' });
  await posting;
  app.controller.navigate('Activities');
  await answerPosts('We have won', 'Good morning');
  // As after a longer pause.
  app.controller.layoutManager.reloadOldScreens({ isLong: true });
  await answerPosts('Back again', 'We have won');
});

test('a comment can be sent although the stream has loaded again meanwhile, and all streams then show it', async () => {
  const network = startDashlets();
  setDashboard([{ id: 'x', view: { type: 'activitystream-dashlet' } }]);
  const describe = (text: string) => {
    const last_comment = { id: text, data: { value: text } };
    return { id: 'p1', activity_type: 'post', comment_count: 1, last_comment };
  };
  const answerComment = async (text: string) => {
    await network.answer('/Activities?', { records: [describe(text)], next_offset: -1 });
    await expect.element(page.getByText(text)).toBeVisible();
  };
  app.controller.navigate('Dashboards/d1/x');
  await answerComment('First');
  app.controller.navigate('Activities');
  await answerComment('First');
  await page.getByRole('button', { name: 'Comment' }).click();
  await page.getByRole('textbox').fill('Second');
  app.controller.layoutManager.reloadOldScreens({ isLong: true });
  await network.answer('/Activities?', { records: [describe('By a colleague')], next_offset: -1 });
  await page.getByRole('button', { name: 'Comment' }).click();
  await network.answer('Activities/p1/link/comments', { related_record: { id: 'Second' } });
  await answerComment('Second');
  app.controller.goBack();
  await answerComment('Second');
});

test('the stream keeps its place when it loads again, with comments of different lengths', async () => {
  const network = startDashlets();
  const records = range(20).map((number) => {
    const last_comment = { id: `c${number}`, data: { value: 'Well done! '.repeat(number * 5) } };
    return { id: `p${number}`, activity_type: 'post', data: { value: `No. ${number}.` }, last_comment };
  });
  app.controller.navigate('Activities');
  await network.answer('/Activities?', { records, next_offset: -1 });
  const findPlace = () => page.getByText('No. 19.').element().getBoundingClientRect().top;
  await expect.element(page.getByText('Well done!').nth(18)).toBeInTheDocument();
  page.getByText('No. 19.').element().scrollIntoView();
  const place = findPlace();
  for (const _time of [1, 2]) {
    app.controller.layoutManager.reloadOldScreens({ isLong: true });
    await network.answer('/Activities?', { records, next_offset: -1 });
    await expect.poll(findPlace).toBeCloseTo(place, 0);
  }
});

test('a comment that a colleague has deleted leaves the stream when it loads again, and can be written again', async () => {
  const network = startDashlets();
  const answerPost = async (...last: string[]) => {
    const last_comment = Object.fromEntries(last.map((id) => ['id', id]));
    const post = { id: 'p1', activity_type: 'post', comment_count: last.length, last_comment };
    await network.answer('/Activities?', { records: [post], next_offset: -1 });
  };
  const countComments = () => document.querySelectorAll('.comment').length;
  app.controller.navigate('Activities');
  await answerPost('c1');
  await expect.poll(countComments).toBe(1);
  app.controller.layoutManager.reloadOldScreens({ isLong: true });
  await answerPost();
  await expect.poll(countComments).toBe(0);
  await page.getByRole('button', { name: 'Comment' }).click();
  await page.getByRole('textbox').fill('Again');
  await page.getByRole('button', { name: 'Comment' }).click();
  await network.answer('Activities/p1/link/comments', { related_record: { id: 'c2' } });
  await expect.poll(countComments).toBe(1);
});
