/*
 * Covers the naming of action handlers, the wrapping of event maps and the check for subclasses,
 * with plain objects in place of real views.
 */
import { expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import { buildActionHandlerName, injectEventInterceptor, isComponentChildOf, vibrateOnTap } from './events';

test('names the handler of an action', () => {
  expect(buildActionHandlerName('edit:view:save')).toBe('onEditViewSave');
});

test('passes only results of the chosen events through the interceptor, which can vibrate', () => {
  const vibrate = vi.fn();
  Object.assign(app, { config: { ui: { vibrateOn: { longTap: 50 } } }, deviceServices: { vibrate } });
  const view = { name: 'list', onHold: vi.fn(() => false), onClick: vi.fn() };
  const events = { 'longTap .row': 'onHold', 'click .row': view.onClick };
  // One entry names a method and the other is a function. Just the first key starts with
  // "longTap", so "click .row" must keep the very same function.
  const injected = injectEventInterceptor(events, 'longTap', view, vibrateOnTap);
  expect(injected['click .row']).toBe(view.onClick);
  const onHold = injected['longTap .row'];
  const event = Object.assign(new Event('longTap'), { x: 1 });
  // The handler's false has to come back through vibrateOnTap unchanged.
  expect(typeof onHold === 'function' && onHold(event, 'extra')).toBe(false);
  expect(view.onHold).toHaveBeenCalledWith(event, 'extra');
  expect(vibrate).toHaveBeenCalledWith(50);
});

test('detects whether a class extends another one', () => {
  class Base {}
  class Child extends Base {}
  // A class is no child of itself, because its prototype isn't in its own prototype chain.
  expect([
    isComponentChildOf(Base, Child),
    isComponentChildOf(Base, Base),
    isComponentChildOf(Child, Base),
  ]).toEqual([true, false, false]);
});
