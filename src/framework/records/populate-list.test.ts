import { expect, it } from 'vitest';
import { readPopulateList } from './populate-list';

it.each([
  [
    { city: 'town', phone: ['phone_work', 'phone_home'] },
    [
      ['city', ['town']],
      ['phone', ['phone_work', 'phone_home']],
    ],
  ],
  [
    ['city', ['phone', 'fax']],
    [
      ['city', ['city']],
      ['phone', ['phone', 'fax']],
    ],
  ],
  [undefined, []],
])('reads %j', (list, populations) => {
  expect(readPopulateList(list)).toEqual(populations);
});
