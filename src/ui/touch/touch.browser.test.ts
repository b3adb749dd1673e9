/*
 * Drives the touch behaviours in a real browser. They are installed once, and each test then
 * writes its own small markup into the body. Gestures come from a `Finger`, which sends only
 * pointer events, while `tap` sends a whole tap from pointerdown to click. Two kinds of time run
 * side by side: the fake timers, which tests advance by hand, and the time stamps of the events,
 * which `tap` counts from `startTime`. A test can therefore pretend that a busy page hears late of
 * what the user did.
 */
import $ from 'jquery';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { cdp, userEvent } from 'vitest/browser';
import { closeKeyboard, returnFocus } from '../../app/device/close-keyboard';
import { Interruptions } from '../../app/screens/interruptions';
import { pickFile } from '../../app/utils/pick-file';
import { app } from '../../framework/app';
import type { Platform } from '../../framework/utils/platform';
import { callNative } from '../../plugins/native-bridge';
import { type GestureEvent, swipeHelper } from './gestures';
import { installTouchBehaviours } from './install-touch-behaviours';
import { Finger } from './test-finger';
import './touch.css';

/**
 * Only the flag that the code under test asks for; every other platform flag is undefined and so
 * counts as false.
 */
const IPHONE = { ios: true } as Platform;

// Once for all tests: listeners on the document and the body outlive the markup of a test, so
// installing them again would make them answer twice.
beforeAll(installTouchBehaviours);

// `app` is shared by all tests, so a platform that one of them sets has to go before the next.
beforeEach(() => {
  Object.assign(app, { platform: {}, isTablet: false });
  vi.useFakeTimers();
});

// Going back to real timers discards the fake ones that are still waiting, so no poll or delayed
// scroll of one test runs in the next.
afterEach(() => {
  vi.useRealTimers();
  document.body.replaceChildren();
});

/**
 * Replaces everything, so elements found before are no longer in the page, and a `Finger` that
 * holds one sends its further events to the body.
 */
function show(markup: string): void {
  document.body.innerHTML = markup;
}

/**
 * Returns the first match in document order, and fails with the selector instead of passing null
 * on.
 */
function find(selector: string): HTMLElement {
  const element = document.querySelector<HTMLElement>(selector);
  if (!element) throw new Error(`There is no ${selector}`);
  return element;
}

/**
 * Steps from the last position, not points on the page: [40, 0] and then [-30, 0] end 10 pixels
 * right of the start.
 */
type Moves = [x: number, y: number][];

// The first clear movement decides for the whole touch: after 8 pixels down, 60 sideways change
// nothing. 4 pixels are too few to decide, and a tie such as 6 and 6 counts as horizontal. A swipe
// depends on where the finger ends, so 40 to the right and 30 back is none.
test.each<[which: string, moves: Moves, orientation: string, gestures: string[]]>([
  ['no more than a finger trembles', [[4, 4]], '', []],
  [
    'a little sideways, then down',
    [
      [4, 0],
      [0, 10],
    ],
    'vertical',
    [],
  ],
  ['as far down as sideways', [[6, 6]], 'horizontal', []],
  [
    'down, then far sideways',
    [
      [0, 8],
      [60, 0],
    ],
    'vertical',
    [],
  ],
  [
    'to the left',
    [
      [-8, 0],
      [-40, 12],
    ],
    'horizontal',
    ['swipeLeft'],
  ],
  [
    'to the right and back',
    [
      [40, 0],
      [-30, 0],
    ],
    'horizontal',
    [],
  ],
  ['to the right', [[35, 2]], 'horizontal', ['swipeRight']],
])('a finger that moves %s', (_which, moves, orientation, expected) => {
  show('<p><b></b></p>');
  const gestures: string[] = [];
  // Listens on the parent for events of the child, so the gestures have to bubble.
  $('p').on('swipeLeft swipeRight longTap', 'b', ({ type }) => gestures.push(type));
  const finger = new Finger(find('b'));
  for (const [x, y] of moves) finger.move(x, y);
  // Has to be read before the finger lifts, which empties it.
  expect(swipeHelper.swipeOrientation).toBe(orientation);
  finger.lift();
  expect(swipeHelper.swipeOrientation).toBe('');
  expect(gestures).toEqual(expected);
});

test('a touch that the browser takes over for scrolling leaves nothing behind', () => {
  show('<b></b>');
  const onGesture = vi.fn();
  $('b').on('longTap swipeLeft', onGesture);
  new Finger(find('b')).move(0, 9).cancel();
  expect(swipeHelper.swipeOrientation).toBe('');
  // This touch ends before it has any direction, so only the cancelling can stop its long tap. The
  // 1000 ms below are twice what a long tap needs.
  new Finger(find('b')).cancel();
  vi.advanceTimersByTime(1000);
  expect(onGesture).not.toHaveBeenCalled();
});

test.each([
  ['that a listener handles suppresses the following click and swipe', true, ['longTap']],
  ['that no listener handles keeps them', false, ['longTap', 'swipeLeft', 'click']],
])('a long tap %s', (_which, isTaken, expected) => {
  show('<b></b>');
  const heard: string[] = [];
  $('b').on('longTap swipeLeft click', (event) => {
    heard.push(event.type);
    if (isTaken) event.preventDefault();
  });
  const finger = new Finger(find('b'), [20, 30]);
  // Checks that the gesture carries the point of the touch. If no long tap came, this would not
  // run, but the list of heard events would show it.
  find('b').addEventListener('longTap', (event) => {
    expect((event as GestureEvent).detail).toEqual({ x: 20, y: 30 });
  });
  // The time has to pass before the finger moves, or else the touch would be a plain swipe.
  vi.advanceTimersByTime(500);
  finger.move(-50, 0).lift();
  // A `Finger` causes no click, so the test sends the one that a browser would add. A `detail` of
  // 1 stands for a pointer; clicks from the keyboard have 0.
  find('b').dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, detail: 1 }));
  expect(heard).toEqual(expected);
  // From the keyboard
  find('b').click();
  expect(heard.at(-1)).toBe('click');
});

// In the first case the touched element is gone when the finger lifts, so the body hears of it. In
// the second no timer gets to run, and only the time stamp of the pointerup, 600 ms after the
// start, tells that the tap was long.
test.each<[when: string, change: () => void, time: number]>([
  ['while the server answers, which draws the row again', () => show(place('<b></b>')), 500],
  ['on a page that is too busy to notice it before the finger lets go', () => {}, 0],
])('a long tap %s selects the row, instead of opening it', (_when, change, time) => {
  show(place('<b></b>'));
  const heard: string[] = [];
  const finger = new Finger(find('b'));
  change();
  // Bound after the change, because drawing the row again would drop the listener along with the
  // old element.
  $('b').on('longTap click', (event) => {
    heard.push(event.type);
    event.preventDefault();
  });
  vi.advanceTimersByTime(time);
  finger.lift(600);
  find('b').dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, detail: 1 }));
  expect(heard).toEqual(['longTap']);
});

test('selecting a text is neither a swipe nor a click, and the next swipe works', () => {
  show('<b>Mill</b>');
  const heard: string[] = [];
  $('b').on('swipeLeft click', ({ type }) => heard.push(type));
  const finger = new Finger(find('b'));
  // Simulated pointer events don't make the browser select, so the test announces the selection
  // itself. Nothing here clears it before the second swipe, which has to work all the same, as no
  // selection starts during that touch.
  find('b').dispatchEvent(new Event('selectstart', { bubbles: true }));
  getSelection()?.selectAllChildren(find('b'));
  finger.move(-50, 0).lift();
  find('b').dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, detail: 1 }));
  expect(heard).toEqual([]);
  new Finger(find('b')).move(-50, 0).lift();
  expect(heard).toEqual(['swipeLeft']);
});

test('the focus stays in the input that a long tap has shown, when the finger lets go', async () => {
  show('<b style="position: fixed; inset: 0">Plan</b><input>');
  $('b').on('longTap', (event) => {
    event.preventDefault();
    find('input').focus();
  });
  // Goes through the browser's own input, because events that a script dispatches don't move the
  // focus.
  const send = (type: 'touchStart' | 'touchEnd', touchPoints: { x: number; y: number }[]) =>
    cdp().send('Input.dispatchTouchEvent', { type, touchPoints });
  // The second round finds the input focused already, and must not take the focus away either.
  for (const letter of ['a', 'b']) {
    // The browser sends its mouse events after the touch, and the mousedown among them could move
    // the focus. Typing has to wait until they are over.
    const isReleased = new Promise((resolve) =>
      document.addEventListener('mouseup', resolve, { once: true }),
    );
    await send('touchStart', [{ x: 50, y: 50 }]);
    vi.advanceTimersByTime(500);
    await send('touchEnd', []);
    await isReleased;
    await userEvent.keyboard(letter);
  }
  expect(find('input')).toHaveProperty('value', 'ab');
});

/**
 * The grip has a child, so that a touch can start inside it and not on the grip itself.
 */
const HIGHLIGHTED_ROW =
  '<div class="fast-click-highlighted"><b></b><i class="grip"><u></u></i><s disabled></s></div>';

// `times` lists the moments, out of 20, 50 and 70 ms after the touch began, at which the row looks
// pressed. A quick tap shows it at 50 only: late enough to leave out scrolling, and gone again by
// 70.
test.each<[which: string, selector: string, touch: (finger: Finger) => unknown, times: number[]]>([
  ['quick tap', 'b', (finger) => finger.lift(), [50]],
  ['touch that becomes a scroll', 'b', (finger) => finger.move(0, 9), []],
  ['touch of the grip', 'u', () => {}, []],
  ['touch of a disabled control', 's', () => {}, []],
])('the pressed look of a row after a %s', (_which, selector, touch, expected) => {
  show(HIGHLIGHTED_ROW);
  const finger = new Finger(find(selector));
  vi.advanceTimersByTime(20);
  touch(finger);
  const times = [20, 50, 70].filter((time, index, all) => {
    // Advances by the difference to the previous moment: 0, 30 and 20 ms.
    vi.advanceTimersByTime(time - (all[index - 1] ?? 20));
    return find('div').classList.contains('selected-item');
  });
  expect(times).toEqual(expected);
  // Ends the touches that are still open, so that none reaches into the next test.
  finger.lift();
});

/** Keeps the taps of one test separate from those of the previous one. */
let startTime = 0;
// Runs before every test of the file, not only those below, so the first test starts at 10,000.
beforeEach(() => {
  startTime += 10_000;
});

/** Taps a point of the page, and returns whether the element there received the click. A busy page draws nothing before. */
function tap(time: number, options?: PointerEventInit, isBusy = false): boolean {
  // Lets the page draw one frame. The fake clock moves no further than that, whatever `time` says,
  // since `time` only goes into the time stamps.
  if (!isBusy) vi.advanceTimersToNextFrame();
  const init = {
    bubbles: true,
    cancelable: true,
    clientX: 20,
    clientY: 20,
    detail: 1,
    pointerType: 'touch',
    ...options,
  };
  // Looked up anew for each tap, so that it finds what the page shows now, as a real finger would.
  const target = document.elementFromPoint(init.clientX, init.clientY);
  const send = (event: Event) =>
    target?.dispatchEvent(Object.defineProperty(event, 'timeStamp', { value: startTime + time }));
  const onClick = vi.fn();
  target?.addEventListener('click', onClick, { once: true });
  for (const type of ['pointerdown', 'pointerup']) send(new PointerEvent(type, init));
  // False if a listener has prevented the mousedown.
  const isPressed = send(new MouseEvent('mousedown', init));
  send(new PointerEvent('click', init));
  const isTaken = onClick.mock.calls.length > 0;
  // Otherwise an input gets the focus though it ignores the tap.
  expect(isPressed).toBe(isTaken);
  return isTaken;
}

/**
 * Fills the window, so that its content lies under every point that the tests tap.
 */
const place = (markup: string) => `<div style="position: fixed; inset: 0; display: grid">${markup}</div>`;
const screen = (markup: string) => place(`<div class="layout__def" style="display: grid">${markup}</div>`);
const [ROW, CALL, SAVE] = ['<a>Harbour Bakery</a>', '<button>Call</button>', '<button>Save</button>'];
const BACK = '<button class="backBtn">Back</button>';

// `wait` is the time between the taps. After 100 ms a new control gets the tap only if the finger
// has moved, by 40 pixels here, if a mouse counts it as a separate click, or if it is the Back
// button. After 400 ms it gets it anyway.
test.each<
  [what: string, before: string, after: string, options: PointerEventInit, wait: number, taken: boolean]
>([
  ['on a new control is dropped', ROW, CALL, {}, 100, false],
  ['of a double click is dropped', ROW, CALL, { pointerType: 'mouse', detail: 2 }, 100, false],
  ['on a new control works for a separate click', ROW, CALL, { pointerType: 'mouse', detail: 1 }, 100, true],
  ['at another place works', ROW, CALL, { clientX: 60 }, 100, true],
  ['on a new control works after a pause', ROW, CALL, {}, 400, true],
  ['on the same button of another form is dropped', screen(SAVE), screen(SAVE), {}, 100, false],
  ['on Back works', screen(BACK), screen(BACK), {}, 100, true],
])('a second tap %s', (_what, before, after, options, wait, taken) => {
  show(place(before));
  tap(0);
  // Even equal markup makes new elements here, so the Save button belongs to another form.
  show(place(after));
  expect(tap(wait, options)).toBe(taken);
});

test('a tap from before the effect of the former one was seen is dropped, however late a busy page hears of it', () => {
  show(place(ROW));
  tap(0);
  show(place('<p>Loading</p>'));
  vi.advanceTimersToNextFrame();
  // No frame follows before the next tap, so the user can't have seen this button yet, though 600
  // ms have passed.
  show(place(CALL));
  expect(tap(600, {}, true)).toBe(false);
  // The clock says 1500 when the button is drawn. A tap of 1200 came before that and is dropped;
  // one of 1600 is taken.
  vi.spyOn(performance, 'now').mockReturnValue(startTime + 1500);
  expect([1200, 1600].map((time) => tap(time))).toEqual([false, true]);
  vi.mocked(performance.now).mockRestore();
});

test('an impatient user gets through after a page that was busy for long', () => {
  show(place(ROW));
  const now = vi.spyOn(performance, 'now');
  tap(0);
  // The new button appears at 2500, so the tap of 1500 was meant for the old row, while 3200 is
  // 700 ms after it.
  now.mockReturnValue(startTime + 2500);
  show(place(CALL));
  expect([1500, 3200, 3900].map((time) => tap(time))).toEqual([false, true, true]);
  now.mockRestore();
});

// Unlike the Save button above, only the button is new here; the screen around it stays the same
// element.
test('quick taps work as long as the same control is under the finger', () => {
  show(screen(CALL));
  const times = [0, 100, 200].map((time) => {
    const isTaken = tap(time);
    // The screen renders its button again.
    find('.layout__def').innerHTML = CALL;
    return isTaken;
  });
  expect(times).toEqual([true, true, true]);
});

// The same button stays under the finger, which would normally let quick taps through, so it is
// the opening that blocks them. The tap at 600 works because it comes 400 ms after the one before.
test.each([
  ['its own dialog', () => callNative('PhoneDialer', 'call', '555').catch(() => {})],
  ['its file chooser', () => pickFile({ cleanUp() {} })],
])('further quick taps do nothing while the phone opens %s', (_what, open) => {
  Object.assign(app, { interruptions: new Interruptions(), platform: IPHONE });
  show(screen(CALL));
  tap(0);
  vi.spyOn(performance, 'now').mockReturnValueOnce(startTime + 20);
  open();
  expect([100, 200, 600].map((time) => tap(time))).toEqual([false, false, true]);
});

test("further quick taps don't reach the menu that the first one opened", () => {
  show(place(ROW));
  tap(0);
  show(place(CALL));
  // The tap at 600 is dropped although the first is long past, because it follows another by only
  // 200 ms. The one at 1000 comes after a pause of 400.
  expect([200, 400, 600, 1000].map((time) => tap(time))).toEqual([false, false, false, true]);
});

test("a second tap doesn't reach what lies below a menu whose choice has opened the file chooser", () => {
  show(`${place(ROW)}<input type="file" hidden>`);
  // The script's click on the input happens within the first tap, so the page hears a click from
  // another element before the second tap.
  find('a').onclick = () => find('input').click();
  tap(0);
  show(place(CALL));
  expect(tap(100)).toBe(false);
});

// `times` counts both the clicks and the opened pickers. The field is recognised by its `sfuuid`
// and the control in it by its markup, so another id or an added class gives 0. In the last case
// the select itself stays, and the browser would send the click.
test.each([
  ['its own field works', 'span', '<select></select>', 1],
  [
    'its own field is dropped if something else is under the finger then',
    'span',
    '<select class="b"></select>',
    0,
  ],
  ['the whole form is dropped', 'p', '<span sfuuid="2"><select></select></span>', 0],
  ['another field is left to the browser', 'u', '', 0],
])('a tap that draws %s', (_what, drawn, markup, times) => {
  show('<p><span sfuuid="1"><select></select></span><u></u></p>');
  const onClick = vi.fn();
  $('p').on('click', onClick);
  // The real method throws without a genuine tap of the user.
  const showPicker = vi.spyOn(HTMLSelectElement.prototype, 'showPicker').mockReturnValue();
  const send = (type: string) => find('select').dispatchEvent(new MouseEvent(type, { bubbles: true }));
  send('mousedown');
  find(drawn).innerHTML = markup;
  send('mouseup');
  expect(onClick).toHaveBeenCalledTimes(times);
  expect(showPicker).toHaveBeenCalledTimes(times);
  showPicker.mockRestore();
});

test("a second tap doesn't reach the picker that opened though the first tap drew its field again", () => {
  const field = place(`<span sfuuid="1" style="display: grid">${CALL}</span>`);
  show(field);
  const send = (type: string) =>
    find('button').dispatchEvent(
      new MouseEvent(type, { bubbles: true, clientX: 20, clientY: 20, detail: 1 }),
    );
  send('mousedown');
  // Drawn between mousedown and mouseup, so the pressed button no longer exists when the finger
  // lets go.
  find('span').innerHTML = CALL;
  send('mouseup');
  show(place(ROW));
  // The first tap has the time of the page.
  expect(tap(-startTime)).toBe(false);
});

test('the clear button empties an input, even when the field is rendered again', () => {
  show('<input><div><input value="a"><i class="clear-button"></i></div>');
  // Draws the field again in the middle of clearing it, and returns the extra argument so that the
  // test can check it.
  const onChange = vi.fn((_event, extra: unknown) => {
    find('div').innerHTML = '<input class="new">';
    return extra;
  });
  $('div').on('change', onChange);
  // Kept from before, because the change takes this input out of the page. The empty input before
  // the `div` must not get the focus instead.
  const input = find('div input');
  input.dispatchEvent(new InputEvent('input', { bubbles: true }));
  expect(find('div').className).toBe('not-empty');
  find('.clear-button').click();
  expect(onChange).toHaveReturnedWith({ triggeredByClearField: true });
  expect(input).toHaveProperty('value', '');
  expect(find('div').className).toBe('');
  expect(document.activeElement).toBe(find('.new'));
});

test("marks the page and the field of the focused input, even when an iPhone doesn't report that it lost the focus", () => {
  Object.assign(app, { platform: IPHONE });
  show('<p class="field"><input></p><p class="field disabled"><input class="off"></p>');
  const getMarks = () => document.querySelectorAll('.body--field-onfocus, .field--onfocus').length;
  find('input').focus();
  // One mark on the body and one on the field. A disabled field gets none, which leaves 1 below.
  expect(getMarks()).toBe(2);
  find('.off').focus();
  expect(getMarks()).toBe(1);
  find('.off').remove();
  // One poll is enough: it sees that the input has lost the focus, removes the mark and stops. The
  // poll of the first input ends as well, as the timer count proves.
  vi.advanceTimersByTime(100);
  expect(getMarks()).toBe(0);
  expect(vi.getTimerCount()).toBe(0);
});

test('an Android tablet scrolls to the field where the user types, not to the one before it', () => {
  Object.assign(app, { platform: { android: true } as Platform, isTablet: true });
  show(`<div class="scroll" style="position: relative; height: 100px; overflow: auto">
    <span sfuuid="1"><input class="name"></span><p style="height: 500px"></p><span sfuuid="2"><input class="city"></span>
    <p style="height: 500px"></p></div>`);
  const [name, city] = [find('.name'), find('.city')];
  city.focus();
  // Half of the time that the keyboard takes, so the scroll for the city is still waiting when the
  // name gets the focus. When it comes due, it finds another input focused and does nothing.
  vi.advanceTimersByTime(500);
  name.focus();
  // `focus()` makes the browser scroll by itself. Starting from 0 again leaves only the scrolling
  // of the code under test.
  find('.scroll').scrollTop = 0;
  vi.advanceTimersByTime(500);
  expect(find('.scroll').scrollTop).toBe(0);
  city.focus();
  find('.scroll').scrollTop = 0;
  const finger = new Finger(city);
  // The scroll is due now, but waits until the finger lifts. The paragraph of 500 pixels above the
  // city explains the limit of 400 below.
  vi.advanceTimersByTime(1000);
  // A touch still has to reach what is under the finger.
  expect(find('.scroll').scrollTop).toBe(0);
  finger.lift();
  vi.advanceTimersByTime(1000);
  expect(find('.scroll').scrollTop).toBeGreaterThan(400);
});

test('a number is selected when its input gets the focus, but not when the focus returns after a question', () => {
  show('<input class="typed-over" value="12"><input class="next"><button>No</button>');
  const input = find('input') as HTMLInputElement;
  const readSelection = () => [input.selectionStart, input.selectionEnd];
  input.focus();
  expect(readSelection()).toEqual([0, 2]);
  // Puts the cursor between the digits. A button is no text input, so the number still counts as
  // the last one and keeps its cursor.
  input.setSelectionRange(1, 1);
  find('button').focus();
  input.focus();
  expect(readSelection()).toEqual([1, 1]);
  // Another text input takes its place as the last one, so the number is selected afresh.
  find('.next').focus();
  input.focus();
  expect(readSelection()).toEqual([0, 2]);
});

test('a number that was just typed goes on after "Keep editing"', () => {
  show('<input id="sum" class="typed-over" value="0.00">');
  find('input').focus();
  // Replaces the selected 0.00.
  document.execCommand('insertText', false, '45');
  closeKeyboard();
  // The field is drawn again with its new value.
  find('input').outerHTML = '<input id="sum" class="typed-over" value="45.00">';
  // The input is a new element with the same id. The cursor has to return behind the 45; if the
  // value were selected instead, the 6 would replace all of it.
  returnFocus();
  document.execCommand('insertText', false, '6');
  expect((find('input') as HTMLInputElement).value).toBe('456.00');
});

test('only people who use keys see a frame around what a script gives the focus', () => {
  show('<style>:focus-visible { outline: 2px solid }</style><button>Delete</button><input>');
  const isFramed = () => getComputedStyle(document.activeElement ?? document.body).outlineStyle === 'solid';
  const press = (key: string) =>
    document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
  // Marks the page as tapped, whatever earlier tests have left on it.
  find('input').dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  find('input').focus();
  // Typing into a text input keeps the mark, so the button that gets the focus next has no frame.
  // Tab removes it.
  press('a');
  expect(isFramed()).toBe(true);
  find('button').focus();
  expect(isFramed()).toBe(false);
  press('Tab');
  expect(isFramed()).toBe(true);
});
