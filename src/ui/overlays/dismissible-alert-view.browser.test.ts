/*
 * Runs the alert manager and the dismissible alert view in a real browser, with the app's styles
 * and templates, because focus and layout matter here. Each test starts with an empty alert
 * container and a new manager, then shows an alert by key and checks what a tap, the keyboard or
 * scrolling does to it.
 */
import '../../styles';
import { beforeEach, expect, test } from 'vitest';
import { app } from '../../framework/app';
import { AlertManager, type AlertOptions } from '../../framework/components/alert-manager';
import { registerTemplates } from '../template-inventory';
import { setUpApp } from '../test-app';
import { DismissibleAlertView } from './dismissible-alert-view';

beforeEach(() => {
  setUpApp();
  registerTemplates(app.template);
  app.componentRegistry.registerComponent({ cmp: DismissibleAlertView, baseType: 'alert' });
  document.body.innerHTML = '<div id="alerts" class="alerts"></div>';
  app.alert = new AlertManager();
  app.alert.init();
});

// Without closeable, the level decides: an error closes on a tap, plain information stays. The
// last row stays only because closeable is set to false.
test.each<[AlertOptions, boolean]>([
  [{ level: 'error' }, false],
  [{ level: 'info' }, true],
  [{ level: 'load', closeable: false }, true],
])('an alert with %j stays when it is tapped: %s', (options, isStaying) => {
  const alert = app.alert.show('sync', { ...options, messages: 'Sync' });
  alert?.$('.alert').trigger('click');
  expect(app.alert.get('sync') !== undefined).toBe(isStaying);
});

test('an alert that is closed with the keyboard gives the focus back', () => {
  document.body.insertAdjacentHTML('afterbegin', '<input />');
  const input = document.querySelector('input');
  input?.focus();
  const alert = app.alert.show('sync', { messages: 'Sync', level: 'error' });
  const [button] = alert?.$('.alert__close').get() ?? [];
  // Moving the focus from the input to the button makes the view note the input, which gets the
  // focus back after the click.
  button?.focus();
  button?.click();
  expect(document.activeElement).toBe(input);
});

test('an alert shows its text without markup, and nothing when its template is missing', () => {
  const alert = app.alert.show('sync', { messages: ['<b>Sync</b>', 'failed'], level: 'error' });
  expect(alert?.$('p').get(0)?.textContent).toBe('<b>Sync</b>');
  // An unknown template name falls back to the empty template, so the alert exists but has no
  // content.
  expect(app.alert.show('other', { messages: 'Sync', tpl: 'missing' })?.el.innerHTML).toBe('');
});

test('the end of a screen can be scrolled above an alert that stays, until it is closed', async () => {
  const content = '<p style="height: 2000px"></p><button>Undo</button>';
  document.body.insertAdjacentHTML(
    'afterbegin',
    `<div class="layout__def"><div class="scroll">${content}</div></div>`,
  );
  const [screen, button] = [...document.querySelectorAll('.scroll, button')];
  const getEnd = () => {
    screen?.scrollTo(0, screen.scrollHeight);
    return button?.getBoundingClientRect().bottom ?? 0;
  };
  // The end is measured before the alert exists, so that the last step can check that the extra
  // room is gone again.
  const end = getEnd();
  const alert = app.alert.show('waiting', { messages: 'Your changes wait.'.repeat(9), level: 'warning' });
  // A positive difference means that the bottom of the button lies above the top of the alert.
  // Polling scrolls to the end again each time, as the layout may need a moment to adapt.
  await expect.poll(() => Number(alert?.el.getBoundingClientRect().top) - getEnd()).toBeGreaterThan(0);
  app.alert.dismiss('waiting');
  await expect.poll(getEnd).toBe(end);
});
