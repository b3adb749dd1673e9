/*
 * Drives the action panel with simulated finger movements and clicks, and checks the events that
 * it triggers for its opener. The swipe test puts the panel into the page, while the click test
 * triggers the button directly.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import { registerTemplates } from '../template-inventory';
import { setUpApp } from '../test-app';
import { sendGestures } from '../touch/gestures';
import { Finger } from '../touch/test-finger';
import { PopupActionPanelView } from './popup-action-panel-view';

sendGestures();

beforeEach(() => {
  setUpApp();
  registerTemplates(app.template);
});

test.each<[boolean | undefined, boolean[]]>([
  [undefined, [true, false]],
  [false, []],
])('a panel with isCollapsible %s is swiped open and closed: %j', (isCollapsible, states) => {
  const panel = app.view.createView({ name: PopupActionPanelView, isCollapsible });
  const onToggle = vi.fn();
  panel.on('popup:actions:toggle', onToggle);
  document.body.replaceChildren(panel.el);
  // Two swipes up and one down give only two events, true and false, because the second swipe up
  // finds the panel already expanded. With isCollapsible false, swipes change nothing.
  for (const distance of [-50, -50, 50]) new Finger(panel.el).move(0, distance).lift();
  expect(onToggle.mock.calls.flat()).toEqual(states);
});

test('a button triggers its action, unless the panel is locked', () => {
  const panel = app.view.createView({ name: PopupActionPanelView });
  const onClick = vi.fn();
  panel.on('popup:actions:click', onClick);
  const approve = { label: 'Approve', id: 7 };
  // Setting the data renders the button, whose index then leads back to the action, including its
  // extra id.
  panel.setData({ title: 'Discount', content: [{ text: 'Too late', isError: true }], actions: [approve] });
  const press = () => panel.$('.popup-action-panel__button').trigger('click');
  // The lock is checked at each click, so the same button works again after unlocking without a
  // new render.
  panel.toggleLocked(true);
  press();
  expect(onClick).not.toHaveBeenCalled();
  panel.toggleLocked(false);
  press();
  expect(onClick.mock.calls).toEqual([[approve]]);
});
