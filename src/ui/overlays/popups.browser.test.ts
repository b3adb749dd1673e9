/*
 * Tests the dialogs in a real browser from the outside: keys go in, and the focus, the page's HTML
 * and the reported answer are checked. Open components and waiting links are kept in objects on
 * the app, so each test starts with new ones and a new page. Answers arrive through promises after
 * the key press, which is why they are awaited or polled. A test that ends with expectClosed also
 * proves that its dialog left nothing behind.
 */
import '../../styles';
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { ActiveComponents } from '../../app/screens/active-components';
import { Interruptions } from '../../app/screens/interruptions';
import { askAboutConflict, askAboutUnseenValues } from '../../app/utils/ask-about-versions';
import { app } from '../../framework/app';
import { registerTemplates } from '../template-inventory';
import { setUpApp } from '../test-app';
import { Dialogs } from './dialogs';
import { webDialogs } from './web-dialogs';

/**
 * The host starts empty and hidden. A popup shows it and hides it again only when it is empty, so
 * comparing the page with this string finds both a leftover element and a missing class.
 */
const FRAME = '<button id="below">Below</button><div id="actionsheet-overlay" class="hide"></div>';

beforeEach(() => {
  setUpApp();
  registerTemplates(app.template);
  Object.assign(app, {
    activeComponents: new ActiveComponents(),
    dialogs: new Dialogs(webDialogs),
    interruptions: new Interruptions(),
  });
  document.body.innerHTML = FRAME;
  // A popup gives the focus back when it closes, so an element outside must have it first.
  document.querySelector<HTMLElement>('#below')?.focus();
});

function askAboutNothing(): Promise<unknown> {
  const record = app.data.createBean('Accounts');
  return askAboutUnseenValues([], { fields: [], own: record, server: record });
}

const getText = () => document.activeElement?.textContent;

/** Expects that no dialog is open and the focus is back where it was. */
function expectClosed(): void {
  expect(document.body.innerHTML).toBe(FRAME);
  expect(getText()).toBe('Below');
  expect(app.activeComponents.hasActiveComponents()).toBe(false);
}

test('the keyboard stays inside an action sheet until the user chooses', async () => {
  const onSelectCb = vi.fn();
  app.dialogs.showActionSheet(['Call', 'Share <b>'], { title: 'Bakery', onSelectCb });
  expect(getText()).toBe('Call');
  await userEvent.keyboard('{Tab}{Tab}');
  expect(getText()).toBe('LBL_CANCEL_BUTTON_LABEL');
  // A modal dialog makes the rest of the page inert, so this call must not move the focus.
  document.querySelector<HTMLElement>('#below')?.focus();
  expect(getText()).toBe('LBL_CANCEL_BUTTON_LABEL');
  // Shift+Tab goes back from Cancel to the second label. Action sheets count from 0, so its index
  // is 1.
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}{Enter}');
  await expect.poll(() => onSelectCb.mock.calls).toEqual([[1]]);
  expectClosed();
});

test.each<[string, () => unknown]>([
  ['Escape', () => userEvent.keyboard('{Escape}')],
  ['the Back button', () => app.activeComponents.closeRecent()],
  ['its cancel button', () => document.querySelector<HTMLElement>('.cancel')?.click()],
])('%s cancels an action sheet', async (_way, close) => {
  const onCancelCb = vi.fn();
  app.dialogs.showActionSheet(['Call'], { onCancelCb });
  await close();
  await expect.poll(() => onCancelCb.mock.calls).toEqual([[]]);
  expectClosed();
});

// Buttons of a question count from 1, and the first one, No, has the focus. Tab moves to Yes,
// which is 2. Escape gives 0, and this means false just like 1.
test.each([
  ['{Enter}', 1, false],
  ['{Tab}{Enter}', 2, true],
  ['{Escape}', 0, false],
])('a question answered with %s: button %i, which means %s', async (keys, button, isYes) => {
  const callback = vi.fn();
  const answer = app.dialogs.showConfirm('Delete?', { callback });
  await userEvent.keyboard(keys);
  expect(await answer).toBe(isYes);
  expect(callback.mock.calls).toEqual([[button]]);
  expectClosed();
});

test.each<[what: string, ask: () => Promise<unknown>, question: string, answer: unknown]>([
  ['a deletion', () => app.dialogs.showConfirm('Delete?', { isDestructive: true }), 'Delete?', false],
  ['a conflict', askAboutConflict, 'ERR_MOBILE_CONFLICT', true],
  // Each answer loses a value, so Enter has no effect.
  ['two values', askAboutNothing, 'ERR_MOBILE_OTHER_VALUES', undefined],
])(
  'the question about %s is heard with its dialog, and Enter loses nothing',
  async (_what, ask, question, answer) => {
    const answered = ask();
    const dialog = page.getByRole('dialog', { name: 'LBL_CONFIRM' });
    await expect.element(dialog).toHaveAccessibleDescription(question);
    // In the first two cases Enter already answers. In the third it does nothing, so Escape has to
    // end the question, with undefined as the answer.
    await userEvent.keyboard('{Enter}{Escape}');
    expect(await answered).toBe(answer);
  },
);

test('a long question shows its beginning together with its buttons', async () => {
  app.dialogs.showConfirm('Sure?\n'.repeat(200), { title: 'Bakery' });
  for (const part of [page.getByRole('heading'), page.getByRole('button', { name: 'LBL_YES' })]) {
    const { top, bottom } = part.element().getBoundingClientRect();
    expect([top > 0, bottom < innerHeight]).toEqual([true, true]);
  }
  await userEvent.keyboard('{Escape}');
});

test('a question closes together with the screen that asks it', async () => {
  const screen = new AbortController();
  const answer = app.dialogs.showConfirm('Discard?', { signal: screen.signal });
  // The abort closes the dialog like a cancellation, so the answer is false and the promise
  // doesn't stay pending.
  screen.abort();
  expect(await answer).toBe(false);
  expectClosed();
});

test('a link waits for the answers to all open questions, and comes after their consequences', async () => {
  const steps: string[] = [];
  const ask = async (name: string) => {
    if (await app.dialogs.showConfirm(name)) steps.push(name);
  };
  ask('Delete?');
  ask('Really?');
  // Two questions are open, so neither callback runs yet. The newest question is on top and gets
  // the keys first. The second callback must also wait for the question that the first one opens.
  app.interruptions.admit(() => ask('Leave?'));
  app.interruptions.admit(() => steps.push('link'));
  await userEvent.keyboard('{Tab}{Enter}');
  await expect.poll(() => steps).toEqual(['Really?']);
  await userEvent.keyboard('{Tab}{Enter}');
  await expect.poll(() => document.querySelector('dialog')?.textContent).toContain('Leave?');
  expect(steps).toEqual(['Really?', 'Delete?']);
  await userEvent.keyboard('{Tab}{Enter}');
  await expect.poll(() => steps).toEqual(['Really?', 'Delete?', 'Leave?', 'link']);
  // With nothing open or waiting, the callback runs before admit returns.
  app.interruptions.admit(() => steps.push('next link'));
  expect(steps.at(-1)).toBe('next link');
});

// Enter in the input counts as button 2, and only this answer contains the text. Tab leads to
// button 1, and Escape gives the same result.
test.each([
  ['secret{Enter}', { buttonIndex: 2, input1: 'secret' }],
  ['secret{Tab}{Enter}', { buttonIndex: 1 }],
  ['secret{Escape}', { buttonIndex: 1 }],
])('a text prompt answered with %s', async (keys, answer) => {
  const callback = vi.fn();
  // Style 3 is a password input. It starts empty, so the default text must not appear in the
  // answer.
  app.dialogs.showPrompt('Password', { inputStyle: 3, defaultText: 'Hint', callback });
  expect(document.activeElement).toHaveProperty('type', 'password');
  await userEvent.keyboard(keys);
  await expect.poll(() => callback.mock.calls).toEqual([[answer]]);
});

test('a message over an open sheet leaves the sheet unchanged', async () => {
  app.dialogs.showActionSheet(['Call']);
  const closed = app.dialogs.showAlert('Lost the connection');
  await userEvent.keyboard('{Enter}');
  await closed;
  expect(getText()).toBe('Call');
});

test('a new screen closes a sheet, but a message waits for the user', async () => {
  const onCancelCb = vi.fn();
  app.dialogs.showActionSheet(['Call'], { onCancelCb });
  const closed = app.dialogs.showAlert('Lost the connection');
  // This ends the sheet but not the message, while closeRecent below closes the message as well.
  app.activeComponents.closeAll();
  await expect.poll(() => onCancelCb.mock.calls).toEqual([[]]);
  expect(getText()).toBe('LBL_OK');
  app.activeComponents.closeRecent();
  await closed;
  expectClosed();
});
