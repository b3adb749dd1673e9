/*
 * Checks how answers of the phone pass through the native dialogs and the Dialogs class to the
 * callers. A mock stands in for the bridge's exec function and calls its success or failure
 * callback at once.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { Interruptions } from '../../app/screens/interruptions';
import { app } from '../../framework/app';
import { Dialogs } from './dialogs';
import { nativeDialogs } from './native-dialogs';

const exec = vi.fn();

beforeEach(() => {
  vi.stubGlobal('window', { nativeBridge: { exec } });
  // The language service returns the key itself, so the expected texts below are label keys.
  Object.assign(app, { interruptions: new Interruptions(), lang: { get: (key: string) => key } });
});

// The phone counts from 1, so 1 becomes index 0 and the string '3' becomes 2. The cancel button
// follows the three choices as number 4, and index 3 is not among them. A missing answer or a
// failure counts as cancelled too.
test.each<[answer: unknown, chosen: number | undefined]>([
  [1, 0],
  ['3', 2],
  ['4', undefined],
  [undefined, undefined],
  [new Error('No plugin'), undefined],
])('the phone answers an action sheet of three choices with %s: %s', async (answer, chosen) => {
  exec.mockImplementation((success, failure) => (answer instanceof Error ? failure : success)(answer));
  const onSelectCb = vi.fn();
  const onCancelCb = vi.fn();
  await new Dialogs(nativeDialogs).showActionSheet(['a', 'b', 'c'], { onSelectCb, onCancelCb });
  expect(onSelectCb.mock.calls).toEqual(chosen === undefined ? [] : [[chosen]]);
  expect(onCancelCb).toHaveBeenCalledTimes(chosen === undefined ? 1 : 0);
});

// Number 0 stands for a dialog closed without a button, which must not count as a yes.
test.each([
  [0, false],
  [1, false],
  [2, true],
])("button %i of the phone's dialog means %s", async (button, isYes) => {
  exec.mockImplementation((success) => success(button));
  expect(await new Dialogs(nativeDialogs).showConfirm('Delete?')).toBe(isYes);
  const question = ['Delete?', 'LBL_CONFIRM', ['LBL_NO', 'LBL_YES']];
  // The first two arguments are the callbacks. No hints follow the labels, since the question sets
  // neither isDestructive nor safeButton.
  expect(exec.mock.lastCall?.slice(2)).toEqual(['Dialogs', 'confirm', question]);
});

test('a dialog that the phone can not show is logged and counts as closed', async () => {
  exec.mockImplementation((_success, failure) => failure(new Error('No plugin')));
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const dialogs = new Dialogs(nativeDialogs);
  const callback = vi.fn();
  await dialogs.showAlert('Sync now', { callback });
  await dialogs.showConfirm('Delete?', { callback });
  await dialogs.showPrompt('Password', { callback });
  // The alert's callback gets no arguments, while the other two get button 0.
  expect(callback.mock.calls).toEqual([[], [0], [{ buttonIndex: 0 }]]);
  expect(log).toHaveBeenCalledTimes(3);
});
