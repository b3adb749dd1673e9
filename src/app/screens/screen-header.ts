import { isFunction, mapValues, pick, pickBy } from 'lodash-es';
import { app } from '../../framework/app';
import type { ComponentClass } from '../../framework/components/component-classes';
import type { HeaderButton, HeaderConfig } from './header-config';
import { getHeaderConfig } from './header-configs';
import type { ScreenHeader, ScreenLayout } from './screen-layout';

/** The class of a header also tells which buttons it has. */
export type HeaderClass = ComponentClass<ScreenHeader> & { getBaseButtonNames(): HeaderButton[] };

/** Gives a screen its header, unless the screen wants none. */
export function addHeader(layout: ScreenLayout): void {
  const { module, context } = layout;
  const { baseType, subType } = layout.getDefinition();
  const lookup = { baseType: baseType === 'edit' ? 'headerEdit' : 'header', module };
  // Whatever is registered under these types is a header.
  const headerClass = app.componentRegistry.getViewClass(lookup) as HeaderClass | undefined;
  const config = buildHeaderConfig(layout, headerClass);
  layout.$el.toggleClass('layout__noHeader', !config.enabled);
  if (!headerClass || !config.enabled) return;
  const [parentView] = layout._components;
  const header = app.view.createView({
    name: headerClass,
    module,
    config,
    model: parentView?.model ?? layout.model,
    context: parentView?.context ?? context,
    parentView,
    viewSubType: subType,
    layout,
  });
  layout.addHeader(header);
  header.render();
  if (layout.model)
    layout.listenTo(layout.model, 'data:sync:complete', () => updateTitle(layout, headerClass));
}

/** What the header shows: the settings for this kind of screen, changed by its views, then by its definition. */
export function buildHeaderConfig(layout: ScreenLayout, headerClass?: HeaderClass): HeaderConfig {
  const { options, model } = layout;
  const definition = layout.getDefinition();
  let config = getHeaderConfig({ ...definition, module: options.module, model });
  for (const component of layout._components) {
    config = isFunction(component.headerConfig)
      ? component.headerConfig(config)
      : { ...config, ...component.headerConfig };
  }
  config = { ...config, ...definition.headerConfig };
  const { enabled = true, buttons } = config;
  return {
    ...config,
    ...(buttons && headerClass && getButtonSettings(buttons, headerClass)),
    enabled: isFunction(enabled) ? enabled() : Boolean(enabled),
    offlineEnabled: Boolean(app.offlineEnabled),
  };
}

function getButtonSettings(
  buttons: NonNullable<HeaderConfig['buttons']>,
  headerClass: HeaderClass,
): HeaderConfig {
  const labels = { saveLabel: Object(buttons.save).label, cancelLabel: Object(buttons.cancel).label };
  const wanted = pick(buttons, headerClass.getBaseButtonNames());
  return { ...pickBy(labels), ...mapValues(wanted, Boolean) };
}

/** The record's name may have changed. */
function updateTitle(layout: ScreenLayout, headerClass: HeaderClass): void {
  const { title = '', subtitle = '' } = buildHeaderConfig(layout, headerClass);
  const header = layout._header;
  if (!header) return;
  Object.assign(header.config, { title, subtitle });
  header.setTitle(title);
  header.setSubtitle(subtitle);
}
