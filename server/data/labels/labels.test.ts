import { expect, test } from 'vitest';
import { about } from '../../../src/strings/about.ts';
import { login } from '../../../src/strings/login.ts';
import { appStrings } from './index.ts';

test('a user who has signed out finds the login screens in the language of before', () => {
  const missing = Object.keys({ ...login, ...about }).filter((key) => !appStrings[key]);
  expect(missing).toEqual([]);
});
