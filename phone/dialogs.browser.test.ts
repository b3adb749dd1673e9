import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { callNative } from '../src/plugins/native-bridge.ts';
import { dialogs } from './dialogs.ts';
import { standInPhone } from './stand-in-phone.ts';

test.each([
  { name: 'a text starts from its default', style: 1, typed: '', text: 'Draft' },
  { name: 'a password starts empty', style: 3, typed: '', text: '' },
  { name: 'a password is what was typed', style: 3, typed: 'secret', text: 'secret' },
])('$name', async ({ style, typed, text }) => {
  window.nativeBridge = standInPhone(dialogs);
  const answer = callNative('Dialogs', 'prompt', 'Say it', '', ['Cancel', 'OK'], 'Draft', style);
  if (typed) await page.getByLabelText('Say it').last().fill(typed);
  await page.getByRole('button', { name: 'OK' }).click();
  expect(await answer).toEqual({ buttonIndex: 2, input1: text });
  expect(document.querySelector('dialog')).toBeNull();
});
