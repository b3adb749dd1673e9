/*
 * Checks the console lines that the log writes for one user action, some events and two calls to
 * the phone. The console is replaced by a spy, and so is the bridge to the phone.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { User } from '../framework/access/user';
import { app } from '../framework/app';
import { Component } from '../framework/components/component';
import { ViewManager } from '../framework/components/view-manager';
import { EventHub } from '../framework/event-hub';
import { TarvoLogger } from './tarvo-logger';

class Button extends Component {
  override events() {
    return super.events({ 'click b': this.onClick, scroll: this.onClick });
  }
  onClick(): void {
    console.log('handled');
  }
}

afterEach(() => vi.restoreAllMocks());

test('logs user actions, app events and calls to the phone once each', () => {
  const exec = vi.fn();
  Object.assign(app, { controller: {}, events: new EventHub(), user: new User(), view: new ViewManager() });
  window.nativeBridge = { exec };
  const log = vi.spyOn(console, 'log').mockImplementation(() => {});
  // The second start is ignored. After `stop`, the third one only applies its level; if it added
  // listeners again, the expected lines would appear twice.
  TarvoLogger.start({ logLevel: 'error' });
  TarvoLogger.start({ logLevel: 'dev' });
  TarvoLogger.stop();
  TarvoLogger.start({ logLevel: 'prod' });
  log.mockClear();

  const button = app.view._createComponent(Button, {});
  button.$el.append('<b>').find('b').trigger('click');
  // The handler runs, but a scroll adds no "USER ACTION" line.
  button.$el.trigger('scroll');
  button.trigger('render').trigger('saved', 3);
  app.events.trigger('app:locale:change');
  for (const service of ['Logger', 'Keychain']) {
    window.nativeBridge?.exec(vi.fn(), vi.fn(), service, 'get', ['AuthAccessToken']);
  }

  // Drops the first argument of the log's own lines; "handled" comes straight from the component
  // and has none.
  const lines = log.mock.calls.map((line) => line.slice(line[0] === 'handled' ? 0 : 1));
  expect(lines).toEqual([
    ['USER ACTION', 'click', 'b', 'onClick'],
    ['handled'],
    ['handled'],
    ['CMPEVENT', 'saved', 3],
    ['APPEVENT', 'app:locale:change'],
    ['PLUGIN_CALL', 'Keychain', 'get'],
  ]);
  // The call to "Logger" isn't logged, yet both calls must reach the phone.
  expect(exec).toHaveBeenCalledTimes(2);
});
