import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { app } from '../../framework/app';
import { startScreens } from '../../test-screens';
import { enterArea } from '../../ui/areas/area-loader';
import maps from '.';

test('records nearby are looked up again after the user has opened one, and perhaps moved it on the map', async () => {
  const network = startScreens();
  enterArea(maps);
  const answerPlaces = async (maps_distance: string) => {
    const records = [{ id: 'a2', name: 'Mill', maps_distance }];
    await network.answer('Accounts/maps?', { records, next_offset: -1 });
    await expect.element(page.getByText(maps_distance)).toBeVisible();
  };
  app.controller.navigate('Accounts/a1/related-maps');
  await answerPlaces('0.4');
  for (const distance of ['7.5', '0.4']) {
    app.controller.navigate('Accounts/a2');
    await network.answer('Accounts/a2', { id: 'a2', name: 'Mill' });
    app.controller.goBack();
    await answerPlaces(distance);
  }
});
