import { expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import { startScreens } from '../../test-screens';
import { enterArea } from '../../ui/areas/area-loader';
import rating, { RatingActionSheetView } from '.';

test.each([
  [4, 'https://store.example', 'LBL_NPS_THANKS_MSG'],
  [5, undefined, 'LBL_NPS_THANKS_MSG'],
  [5, 'https://store.example', 'LBL_NPS_APPSTORE_RATE_MSG'],
])('a rating of %i with the store at %s is answered with %s', async (rateCount, storeUrl, label) => {
  startScreens({ config: { nps: { minRatingForStore: 5, autoCloseTimeout: 50 } } });
  enterArea(rating);
  const onSelect = vi.fn();
  const sheet = RatingActionSheetView.show({ storeUrl, onSelect });
  sheet
    .$('.rate-btn')
    .get(rateCount - 1)
    ?.click();
  expect(onSelect.mock.calls).toEqual([[{ rateCount }]]);
  expect(sheet.$('.popup__message').text()).toBe(app.lang.get(label));
  sheet.$('.submit-rate-app').trigger('click');
  await expect.poll(() => sheet.disposed).toBe(true);
});
