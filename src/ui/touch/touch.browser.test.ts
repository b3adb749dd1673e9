import $ from 'jquery';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import type { Platform } from '../../framework/utils/platform';
import { type GestureEvent, swipeHelper } from './gestures';
import { installTouchBehaviours } from './install-touch-behaviours';
import { Finger } from './test-finger';

const IPHONE = { ios: true } as Platform;

beforeAll(installTouchBehaviours);

beforeEach(() => {
  Object.assign(app, { platform: {}, isTablet: false });
  vi.useFakeTimers();
});

afterEach(() => {
  vi.useRealTimers();
  document.body.replaceChildren();
});

function show(markup: string): void {
  document.body.innerHTML = markup;
}

function find(selector: string): HTMLElement {
  const element = document.querySelector<HTMLElement>(selector);
  if (!element) throw new Error(`There is no ${selector}`);
  return element;
}

type Moves = [x: number, y: number][];

test.each<[which: string, moves: Moves, orientation: string, gestures: string[]]>([
  ['less than a finger trembles', [[4, 4]], '', []],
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
  $('p').on('swipeLeft swipeRight longTap', 'b', ({ type }) => gestures.push(type));
  const finger = new Finger(find('b'));
  for (const [x, y] of moves) finger.move(x, y);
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
  new Finger(find('b')).cancel();
  vi.advanceTimersByTime(1000);
  expect(onGesture).not.toHaveBeenCalled();
});

test.each([
  ['taken: the click and the swipe that follow are not for the row', true, ['longTap']],
  ['that nobody takes: they are', false, ['longTap', 'swipeLeft', 'click']],
])('a long tap %s', (_which, isTaken, expected) => {
  show('<b></b>');
  const heard: string[] = [];
  $('b').on('longTap swipeLeft click', (event) => {
    heard.push(event.type);
    if (isTaken) event.preventDefault();
  });
  const finger = new Finger(find('b'), [20, 30]);
  find('b').addEventListener('longTap', (event) => {
    expect((event as GestureEvent).detail).toEqual({ x: 20, y: 30 });
  });
  vi.advanceTimersByTime(500);
  finger.move(-50, 0).lift();
  find('b').dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, detail: 1 }));
  expect(heard).toEqual(expected);
  // From the keyboard
  find('b').click();
  expect(heard.at(-1)).toBe('click');
});

const ROW = '<div class="fast-click-highlighted"><b></b><i class="grip"><u></u></i><s disabled></s></div>';

test.each<[which: string, selector: string, touch: (finger: Finger) => unknown, times: number[]]>([
  ['quick tap', 'b', (finger) => finger.lift(), [50]],
  ['touch that becomes a scroll', 'b', (finger) => finger.move(0, 9), []],
  ['touch of the grip', 'u', () => {}, []],
  ['touch of a control that is off', 's', () => {}, []],
])('the pressed look of a row after a %s', (_which, selector, touch, expected) => {
  show(ROW);
  const finger = new Finger(find(selector));
  vi.advanceTimersByTime(20);
  touch(finger);
  const times = [20, 50, 70].filter((time, index, all) => {
    vi.advanceTimersByTime(time - (all[index - 1] ?? 20));
    return find('div').classList.contains('selected-item');
  });
  expect(times).toEqual(expected);
  finger.lift();
});

test.each<
  [what: string, first: string, second: string, options: PointerEventInit, wait: number, taken: number]
>([
  ['a second tap on what has come up', '.row', '.call', {}, 100, 0],
  ['a double click on it', '.row', '.call', { pointerType: 'mouse', detail: 2 }, 100, 0],
  ['a click on it', '.row', '.call', { pointerType: 'mouse', detail: 1 }, 100, 1],
  ['a tap elsewhere', '.row', '.call', { clientX: 50 }, 100, 1],
  ['a tap after a look at it', '.row', '.call', {}, 400, 1],
  ['a second step back', '.back', '.back', {}, 100, 1],
])('%s', (_what, first, second, options, wait, taken) => {
  show('<p class="row"></p><button class="back"></button><button class="call"></button>');
  const tap = (selector: string, time: number, more?: PointerEventInit) => {
    const init = { bubbles: true, cancelable: true, pointerType: 'touch', ...more };
    const event = Object.defineProperty(new PointerEvent('click', init), 'timeStamp', { value: time });
    find(selector).dispatchEvent(event);
  };
  const onClick = vi.fn();
  tap(first, 1000);
  app.trigger('app:view:change', {});
  find(second).addEventListener('click', onClick);
  tap(second, 1000 + wait, options);
  expect(onClick).toHaveBeenCalledTimes(taken);
});

test.each([
  ['below a menu that it has closed', '.item', '.row'],
  ['on a menu that it has opened', '.row', '.item'],
  ['on the screen below that it has gone back to', '.save', '.row'],
])('the second half of a double tap does nothing %s', (_where, first, second) => {
  show(`<dialog open><button class="item"></button></dialog>
    <div class="layout__def"><button class="save"></button></div>
    <div class="layout__def"><button class="row"></button></div>`);
  const onClick = vi.fn();
  find(second).addEventListener('click', onClick);
  for (const selector of [first, second, second]) {
    find(selector).dispatchEvent(new PointerEvent('click', { bubbles: true, pointerType: 'touch' }));
  }
  // A third tap is meant for what stands there.
  expect(onClick).toHaveBeenCalledOnce();
});

test('an input that holds text can be emptied, also when that draws its field anew', () => {
  show('<input><div><input value="a"><i class="clear-button"></i></div>');
  const onChange = vi.fn((_event, extra: unknown) => {
    find('div').innerHTML = '<input class="new">';
    return extra;
  });
  $('div').on('change', onChange);
  const input = find('div input');
  input.dispatchEvent(new InputEvent('input', { bubbles: true }));
  expect(find('div').className).toBe('not-empty');
  find('.clear-button').click();
  expect(onChange).toHaveReturnedWith({ triggeredByClearField: true });
  expect(input).toHaveProperty('value', '');
  expect(find('div').className).toBe('');
  expect(document.activeElement).toBe(find('.new'));
});

test('the page and the field know of the focus, also when an iPhone forgets to tell that it is gone', () => {
  Object.assign(app, { platform: IPHONE });
  show('<p class="field"><input></p><p class="field disabled"><input class="off"></p>');
  const getMarks = () => document.querySelectorAll('.body--field-onfocus, .field--onfocus').length;
  find('input').focus();
  expect(getMarks()).toBe(2);
  find('.off').focus();
  expect(getMarks()).toBe(1);
  find('.off').remove();
  vi.advanceTimersByTime(100);
  expect(getMarks()).toBe(0);
  expect(vi.getTimerCount()).toBe(0);
});
