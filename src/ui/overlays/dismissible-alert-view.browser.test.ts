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
  document.body.innerHTML = '<div id="alerts"></div>';
  app.alert = new AlertManager();
  app.alert.init();
});

test.each<[AlertOptions, boolean]>([
  [{ level: 'error' }, false],
  [{ level: 'info' }, true],
  [{ level: 'load', closeable: false }, true],
])('an alert with %j stays when it is tapped: %s', (options, isStaying) => {
  const alert = app.alert.show('sync', { ...options, messages: 'Sync' });
  alert?.$('.alert').trigger('click');
  expect(app.alert.get('sync') !== undefined).toBe(isStaying);
});

test('an alert shows its text without markup, and nothing when its template is missing', () => {
  const alert = app.alert.show('sync', { messages: ['<b>Sync</b>', 'failed'], level: 'error' });
  expect(alert?.$('p').get(0)?.textContent).toBe('<b>Sync</b>');
  expect(app.alert.show('other', { messages: 'Sync', tpl: 'missing' })?.el.innerHTML).toBe('');
});
