import { expect, test } from 'vitest';
import { standInPhone } from '../../phone/stand-in-phone';
import { app } from '../framework/app';
import { EventHub } from '../framework/event-hub';
import { Network } from './network';

test('without reports from the phone, the app uses what the page knows about the connection', () => {
  Object.assign(app, { events: new EventHub() });
  window.nativeBridge = standInPhone({});
  const network = new Network();
  network.init();
  expect(network.type).toBe('cellular');
});
