import { isFunction, isObject, isUndefined, mapValues, omitBy, pick } from 'lodash-es';
import { app } from '../../framework/app';
import type { HeaderButton, HeaderConfig } from './header-config';
import { getHeaderConfig } from './header-configs';
import type { ScreenLayout } from './screen-layout';

/** Adds a header to a screen, unless the screen disables it. */
export function addHeader(layout: ScreenLayout): void {
  const { module, model, context } = layout;
  const { baseType, subType: viewSubType } = layout.getDefinition();
  const headerType = baseType === 'edit' ? 'headerEdit' : 'header';
  const headerClass = app.componentRegistry.getViewClass({ baseType: headerType, module });
  const config = buildHeaderConfig(layout, headerClass?.getBaseButtonNames());
  layout.$el.toggleClass('layout__noHeader', !config.enabled);
  if (!headerClass || !config.enabled) return;
  const [parentView] = layout._components;
  const header = app.view.createView({
    name: headerClass,
    module,
    config,
    model: parentView?.model ?? model,
    context: parentView?.context ?? context,
    parentView,
    viewSubType,
    layout,
  });
  layout.addHeader(header);
  header.render();
  layout.listenTo(app.events, 'app:locale:change', () => updateTitle(layout));
  // The record may have been renamed.
  if (model) layout.listenTo(model, 'sync data:sync:complete', () => updateTitle(layout));
}

/**
 * Builds the header settings. The kind of screen provides the defaults, which its views and then its definition can
 * change.
 */
export function buildHeaderConfig(layout: ScreenLayout, buttonNames: HeaderButton[] = []): HeaderConfig {
  const { module, model } = layout;
  const definition = layout.getDefinition();
  let config = getHeaderConfig({ ...definition, module, model });
  for (const view of layout._components) {
    const wish = view.headerConfig;
    config = isFunction(wish) ? wish.call(view, config) : { ...config, ...wish };
  }
  config = { ...config, ...definition.headerConfig };
  const { enabled = true, buttons } = config;
  return {
    ...config,
    ...(buttons && readButtons(buttons, buttonNames)),
    enabled: isFunction(enabled) ? enabled() : Boolean(enabled),
    offlineEnabled: Boolean(app.offlineEnabled),
  };
}

const getLabel = (button?: boolean | { label?: string }) => (isObject(button) ? button.label : undefined);

/** Converts the alternative `buttons` setting to the usual settings. */
function readButtons(buttons: NonNullable<HeaderConfig['buttons']>, names: HeaderButton[]): HeaderConfig {
  const settings = {
    ...mapValues(pick(omitBy(buttons, isUndefined), names), Boolean),
    saveLabel: getLabel(buttons.save),
    cancelLabel: getLabel(buttons.cancel),
  };
  return omitBy(settings, isUndefined);
}

function updateTitle(layout: ScreenLayout): void {
  const { title = '', subtitle = '' } = buildHeaderConfig(layout);
  layout._header?.setTitle(title);
  layout._header?.setSubtitle(subtitle);
}
