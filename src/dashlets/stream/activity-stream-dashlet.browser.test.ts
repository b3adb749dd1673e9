import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { app } from '../../framework/app';
import { saveOnce } from '../../framework/records/save-once';
import { startDashlets } from '../test-dashboard';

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
