import type { HelperOptions } from 'handlebars';
import Handlebars from 'handlebars/runtime';
import { app } from '../../framework/app';

/** Helpers that render the badges of fields, and the places to which the user can drag them. */
export const badgeHelpers = {
  badgeDraggable: ({ hash }: HelperOptions) => renderTemplate('badge-draggable', hash),
  badgeInsertItem: ({ hash }: HelperOptions) =>
    renderTemplate('badge-insert-item', { ...hash, index: hash.index + (hash.incrementIndex ? 1 : 0) }),
  badgeNewItem: ({ hash }: HelperOptions) => renderTemplate('badge-new-item', hash),
};

function renderTemplate(name: string, data: object): Handlebars.SafeString {
  return new Handlebars.SafeString(app.template.render(name, data));
}
