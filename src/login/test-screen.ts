/*
 * Lets tests render single screens into the document without the start-up in `main.ts`.
 * `setUpScreens` has to run before `showScreen`, which needs the view manager, models, templates
 * and fields.
 */
import type { ConfigChanges } from '../app/config/config';
import { registerFields } from '../fields/field-registrations';
import type { FakeNetwork } from '../framework/api/test-network';
import { app } from '../framework/app';
import type { ViewClass } from '../framework/components/view-manager';
import { Language } from '../framework/language/language';
import { createBaseMetadata } from '../framework/metadata/base/base-metadata';
import { MetadataReader } from '../framework/metadata/metadata-reader';
import { Context } from '../framework/records/context';
import { builtInLabels } from '../strings/built-in-labels';
import type { TarvoView } from '../ui/tarvo-view';
import { registerTemplates } from '../ui/template-inventory';
import { setUpApp } from '../ui/test-app';
import { setUpLogin } from './test-app';

/** Sets up a page for screens without a signed-in user, as on a phone. */
export function setUpScreens(config?: ConfigChanges): FakeNetwork {
  setUpApp();
  const network = setUpLogin(config);
  const metadata = Object.assign(new MetadataReader(), { metadata: createBaseMetadata(builtInLabels) });
  // Replaces the stubs from `setUpLogin`, whose `lang.get` only echoes the key. Placed before that
  // call, the real language would be overwritten.
  Object.assign(app, { metadata, lang: new Language() });
  app.data.declareModels();
  registerTemplates(app.template);
  registerFields();
  return network;
}

/** Shows a screen on the page. */
export function showScreen<View extends TarvoView>(
  name: ViewClass<View>,
  module: string,
  options: object = {},
): View {
  const context = new Context({ module, create: true }).prepare();
  const view = app.view.createView<TarvoView>({ ...options, name, module, context }) as View;
  // Removes the previous test's screen. The element is attached before `onAfterShow`, because
  // `LoginView` checks `isConnected` 100 ms later and otherwise leaves its overlays alone.
  document.body.replaceChildren(view.el);
  view.render();
  view.onAfterShow();
  return view;
}
