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
  const answerComment = async (text: string) => {
    const last_comment = { id: text, data: { value: text } };
    const post = { id: 'p1', activity_type: 'post', comment_count: 1, last_comment };
    await network.answer('/Activities?', { records: [post], next_offset: -1 });
    await expect.element(page.getByText(text)).toBeVisible();
  };
  app.controller.navigate('Dashboards/d1/x');
  await answerComment('First');
  app.controller.navigate('Activities');
  await answerComment('First');
  await page.getByRole('button', { name: 'Comment' }).click();
  await page.getByRole('textbox').fill('Second');
  app.controller.layoutManager.reloadOldScreens({ isLong: true });
  await network.answer('/Activities?', { records: [], next_offset: -1 });
  await page.getByRole('button', { name: 'Comment' }).click();
  await network.answer('Activities/p1/link/comments', { related_record: { id: 'Second' } });
  app.controller.goBack();
  await answerComment('Second');
});
