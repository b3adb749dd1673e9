import { app } from '../framework/app';
import type { DomEventHandler } from '../framework/components/element-owner';
import type { Emitter } from '../framework/emitter';
import { logDev, logProd } from './logger';

/** Events that are too frequent to log. */
const MUTED_EVENTS = new Set([
  'touchmove',
  'scroll',
  'view:before:render',
  'view:after:render',
  'field:after:render',
  'field:dispose',
  'init',
  'render',
  'input:keyup',
  'input:keypress',
  'offline:status:update',
  'ajaxStart',
  'ajaxStop',
]);

/** Phone services that receive the log lines. Their own calls aren't logged. */
const LOG_SERVICES = new Set(['Console', 'Logger']);

/** Logs user events before a component handles them. */
export function logDomEvents(): void {
  logDev('Wiring user DOM events log');
  const { prototype } = app.view.Component;
  const { delegate } = prototype;
  prototype.delegate = function (eventName: string, selector: string | undefined, listener: DomEventHandler) {
    if (MUTED_EVENTS.has(eventName)) return delegate.call(this, eventName, selector, listener);
    return delegate.call(this, eventName, selector, function (this: unknown, ...event) {
      logProd('USER ACTION', eventName, selector, listener.name.replace('bound ', ''));
      return listener.apply(this, event);
    });
  };
}

/** Logs all global app events. */
export function logAppEvents(): void {
  logDev('Wiring component events log');
  logEvents('APPEVENT', app.events);
}

/** Logs every event of every component. */
export function logComponentEvents(): void {
  const { prototype } = app.view.Component;
  const { trigger } = prototype;
  prototype.trigger = function (name: string, ...args: unknown[]) {
    if (!MUTED_EVENTS.has(name)) logProd('CMPEVENT', name, ...args);
    return trigger.call(this, name, ...args);
  };
}

/** Logs every call to the phone's plugins. */
export function logPluginCalls(): void {
  logDev('Wiring plugins log');
  const bridge = window.nativeBridge;
  if (!bridge) return;
  const exec = bridge.exec;
  bridge.exec = (...call) => {
    const [, , service, action] = call;
    if (!LOG_SERVICES.has(service)) logProd('PLUGIN_CALL', service, action);
    exec.apply(bridge, call);
  };
}

function logEvents(tag: string, source: Emitter): void {
  source.on('all', (name: string, ...args: unknown[]) => {
    if (!MUTED_EVENTS.has(name)) logProd(tag, name, ...args);
  });
}
