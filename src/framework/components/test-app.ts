/*
 * Fills the shared `app` with what components need in a test, and compiles template sources for
 * it. The order is records, then the services for components, then helpers, then templates, which
 * go into the registry created on the way.
 */
import Handlebars from 'handlebars/runtime';
import { vi } from 'vitest';
import { precompileTemplate } from '../../../build/precompile-template';
import { app } from '../app';
import { setUpApp as setUpRecords } from '../records/test-app';
import { utils } from '../utils/for-extensions';
import { registerHelpers } from './helpers';
import { type Template, TemplateRegistry } from './template-registry';
import { ViewManager } from './view-manager';

/** Compiles a template as the build does. */
export function compile(source: string): Template {
  // The precompiled template is source text, so `Function` evaluates it to the object that the
  // runtime turns into a callable template.
  return Handlebars.template(new Function(`return ${precompileTemplate(source)}`)());
}

/** Sets up the app with components, records, the given templates, and small stand-ins for the other services. */
export function setUpApp(templates: Record<string, string> = {}): void {
  // Must run before the assignment, which spreads the current `config` and `error` into the new
  // ones.
  setUpRecords();
  Object.assign(app, {
    alert: { show: vi.fn(), dismiss: vi.fn(), dismissAll: vi.fn(), get: () => undefined },
    componentRegistry: { getFieldClass: () => undefined, getViewClass: () => undefined },
    controller: {},
    config: { ...app.config, appId: 'tarvo', platform: 'mobile', ui: { vibrateOn: {} } },
    error: { ...app.error, handleRenderError: vi.fn() },
    lang: {
      direction: 'ltr',
      get: (key: string) => key,
      getModuleName: (module: string) => module,
      getModString: () => undefined,
      getAppListStrings: () => ({}),
    },
    logger: { trace() {}, debug() {}, info: vi.fn(), warn: vi.fn(), error: vi.fn() },
    platform: { android: false },
    template: new TemplateRegistry(),
    user: { get: () => undefined, getPreference: () => undefined, lastState: { register() {} } },
    utils,
    view: new ViewManager(),
  });
  registerHelpers();
  // `add` marks these templates as coming from an extension, so `isFieldReplaced` is true for a
  // field type that uses one.
  for (const [name, source] of Object.entries(templates)) app.template.add(name, compile(source));
}
