/*
 * Turns icon paths, module names and user ids into markup from the templates "icon" and
 * "icon-module". clearButton and userPicture go through icon, and renderTemplate wraps what the
 * templates return in a SafeString, without which Handlebars would escape the tags.
 */
import type { HelperOptions } from 'handlebars';
import Handlebars from 'handlebars/runtime';
import { getFileOptions } from '../../framework/api/file-options';
import { app } from '../../framework/app';
import { getIconClass, getModuleIcon, getModuleInitials } from './module-icon';

/** Helpers that render icons by meaning. */
export const iconHelpers = {
  clearButton: ({ hash: { iconKey = 'edit.clear' } }: HelperOptions) =>
    icon(iconKey, { hash: { additionalClass: 'clear-button' } }),
  icon,
  moduleIcon: (module: string, { hash }: HelperOptions) =>
    renderTemplate('icon-module', getModuleIcon(module, hash)),
  moduleIconLabel: getModuleInitials,
  userPicture,
};

function icon(
  path: string,
  { hash: { additionalClass, style } }: Pick<HelperOptions, 'hash'> = { hash: {} },
): Handlebars.SafeString {
  // An unknown path gives an undefined iconClass, and the icon still renders without it.
  return renderTemplate('icon', { iconClass: getIconClass(path), additionalClass, iconStyle: style });
}

/** The picture of a user, on top of the default user icon. */
function userPicture(id: string): Handlebars.SafeString {
  const file = { module: 'Users', id, field: 'picture' };
  const url = app.api.buildFileURL(file, getFileOptions());
  // JSON.stringify adds the quotes and escapes those in the URL: a="b becomes a=\"b, which doesn't
  // end the CSS string early.
  const style = `background-image: url(${JSON.stringify(url)})`;
  return icon('menu.user', { hash: { additionalClass: 'user-icon withPicture', style } });
}

function renderTemplate(name: string, data: object): Handlebars.SafeString {
  return new Handlebars.SafeString(app.template.render(name, data));
}
