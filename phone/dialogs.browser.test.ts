/*
 * Checks the phone's dialogs through callNative, with real keys, clicks and history steps. A test
 * that asks something installs a bridge, starts the call without awaiting it, acts on the open
 * dialog and then awaits the answer. The Back button tests rely on closeOnBack having been
 * registered once before them.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { callNative } from '../src/plugins/native-bridge.ts';
import { closeOnBack, dialogs } from './dialogs.ts';
import { standInPhone } from './stand-in-phone.ts';

// Listeners run in the order they were added, so these must come before those of the tests to keep
// events from them.
beforeAll(closeOnBack);

// Style 3 is a password: its default only becomes a placeholder, so an untouched field gives an
// empty text.
test.each([
  { name: 'a text starts from its default', style: 1, typed: '', text: 'Draft' },
  { name: 'a password starts empty', style: 3, typed: '', text: '' },
  { name: 'a password is what was typed', style: 3, typed: 'secret', text: 'secret' },
])('$name', async ({ style, typed, text }) => {
  window.nativeBridge = standInPhone(dialogs);
  const answer = callNative('Dialogs', 'prompt', 'Say it', '', ['Cancel', 'OK'], 'Draft', style);
  // Without a title the dialog is labelled by the message too, so the last match is the input.
  if (typed) await page.getByLabelText('Say it').last().fill(typed);
  await page.getByRole('button', { name: 'OK' }).click();
  expect(await answer).toEqual({ buttonIndex: 2, input1: text });
  expect(document.querySelector('dialog')).toBeNull();
});

// With 0 the dialog itself has the focus, so Enter presses nothing and Escape closes it with the
// answer 0.
test.each([
  { safeButton: undefined, button: 1 },
  { safeButton: 2, button: 2 },
  { safeButton: 0, button: 0 },
])(
  'a question is heard with its dialog, and Enter presses button $button',
  async ({ safeButton, button }) => {
    window.nativeBridge = standInPhone(dialogs);
    const labels = ['Discard', 'Merge'];
    const answer = callNative(
      'Dialogs',
      'confirm',
      'Both of you edited it',
      'Confirm',
      labels,
      false,
      safeButton,
    );
    const dialog = page.getByRole('dialog', { name: 'Confirm' });
    await expect.element(dialog).toHaveAccessibleDescription('Both of you edited it');
    await userEvent.keyboard('{Enter}{Escape}');
    expect(await answer).toBe(button);
  },
);

test('the cursor stays in its place below a dialog', async () => {
  window.nativeBridge = standInPhone(dialogs);
  const input = Object.assign(document.createElement('input'), { value: '1.00' });
  document.body.append(input);
  input.focus();
  input.setSelectionRange(1, 1);
  const answer = callNative('Dialogs', 'alert', 'Saved', '', 'OK');
  await page.getByRole('button', { name: 'OK' }).click();
  await answer;
  expect([document.activeElement, input.selectionStart]).toEqual([input, 1]);
  input.remove();
});

test('the Back button closes a question, and the app stays where it is', async () => {
  const onBack = vi.fn();
  document.addEventListener('backbutton', onBack);
  window.nativeBridge = standInPhone(dialogs);
  const answer = callNative('Dialogs', 'confirm', 'Delete?', '', ['Cancel', 'Delete']);
  await expect.poll(() => document.querySelector('dialog')).not.toBeNull();
  document.dispatchEvent(new Event('backbutton'));
  expect(await answer).toBe(0);
  expect(onBack).not.toHaveBeenCalled();
  // With no dialog left, the same event reaches the app.
  document.dispatchEvent(new Event('backbutton'));
  expect(onBack).toHaveBeenCalledOnce();
});

test('the app hears of the Back button while one of its own menus is open', () => {
  const onBack = vi.fn();
  document.addEventListener('backbutton', onBack);
  const host = document.createElement('div');
  // It lies in a div and not directly in the body, so closeOnBack doesn't take it for one of the
  // phone's dialogs.
  host.innerHTML = '<dialog class="popup" open></dialog>';
  document.body.append(host);
  document.dispatchEvent(new Event('backbutton'));
  host.remove();
  expect(onBack).toHaveBeenCalledOnce();
});

test("the browser's Back button closes a question, and leaves the address and the way back", async () => {
  const onBack = vi.fn();
  window.addEventListener('popstate', onBack);
  // Both entries have a state, because closeOnBack leaves an address without one to the app.
  history.replaceState({ trail: [] }, '', '#Accounts');
  history.pushState({ trail: ['#Accounts'] }, '', '#Accounts/1');
  window.nativeBridge = standInPhone(dialogs);
  const answer = callNative('Dialogs', 'confirm', 'Delete?', '', ['Cancel', 'Delete']);
  await expect.poll(() => document.querySelector('dialog')).not.toBeNull();
  // The answer comes after two popstate events: the first leads forward again, the second closes
  // the dialog.
  history.back();
  expect(await answer).toBe(0);
  expect([location.hash, history.state]).toEqual(['#Accounts/1', { trail: ['#Accounts'] }]);
  expect(onBack).not.toHaveBeenCalled();
});
