import { app } from '../framework/app';
import type { Component, ComponentOptions } from '../framework/components/component';
import type { ComponentClass } from '../framework/components/component-classes';
import type { DomEventHandler } from '../framework/components/element-owner';
import type { Emitter } from '../framework/emitter';
import { logDev, logProd } from './logger';

/** Events that come too often to be worth a line. */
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

/** Services of the phone that take the log lines themselves. */
const LOG_SERVICES = new Set(['Console', 'Logger']);

/** Writes a line before a component handles what the user does. */
export function logDomEvents(): void {
  logDev('Wiring user DOM events log');
  const { prototype } = app.view.Component;
  const { delegate } = prototype;
  prototype.delegate = function (eventName: string, selector: string | undefined, listener: DomEventHandler) {
    if (!MUTED_EVENTS.has(eventName)) {
      const name = listener.name.replace('bound ', '');
      delegate.call(this, eventName, selector, () => logProd('USER ACTION', eventName, selector, name));
    }
    return delegate.call(this, eventName, selector, listener);
  };
}

/** Writes a line for everything that subsystems tell each other. */
export function logAppEvents(): void {
  logDev('Wiring component events log');
  logEvents('APPEVENT', app.events);
}

/** Writes a line for every event of every component that is made from now on. */
export function logComponentEvents(): void {
  const { view } = app;
  const create = view._createComponent;
  view._createComponent = <Type extends Component>(type: ComponentClass<Type>, options: ComponentOptions) => {
    const component = create.call(view, type, options) as Type; // `call` forgets that the class decides
    logEvents('CMPEVENT', component);
    return component;
  };
}

/** Writes a line for everything that the app asks of the phone. */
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
