import { expect, test } from 'vitest';
import { builtInLabels } from '../../../src/strings/built-in-labels';
import { appStrings } from './index.ts';

/** Signs and names that are the same in every language. */
const INTERNATIONAL = /^LBL_(FILE_SIZE_UNITS_|MAPS_PROVIDER$)/;

test('a German user finds every word of the app in German', () => {
  const missing = Object.keys(builtInLabels.app_strings).filter((key) => !appStrings[key]);
  expect(missing.filter((key) => !INTERNATIONAL.test(key))).toEqual([]);
});
