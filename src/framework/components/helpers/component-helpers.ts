import type { HelperOptions } from 'handlebars';
import Handlebars from 'handlebars/runtime';
import { app } from '../../app';
import type { ViewField } from '../../metadata/metadata-types';
import type { Layout } from '../layout';
import { render } from '../template-registry';
import type { View } from '../view';

/** Helpers that insert components and other templates into a template. */
export const componentHelpers = { component, field, fieldOfType, partial };

/** Inserts a new field. Its definition is the current data. With a parent, the field is added to the parent's list. */
function field(this: ViewField, view: View, { hash }: HelperOptions): Handlebars.SafeString {
  const { model, template, parent } = hash;
  const created = app.view.createField({ def: this, viewDefs: this, view, model, viewName: template });
  if (Array.isArray(parent?.fields)) parent.fields.push(created);
  return created.getPlaceholder();
}

/** Inserts a new field that doesn't belong to a record, such as a button. It has a type and a label. */
function fieldOfType(this: View, type: string, label: string): Handlebars.SafeString {
  return app.view.createField({ def: { type, name: type, label }, view: this }).getPlaceholder();
}

/** Inserts the layout's child with this name. */
function component(layout: Layout, name: string): Handlebars.SafeString | string {
  return layout.initComponentInTemplate(name)?.getPlaceholder() ?? '';
}

/**
 * Inserts another template by its name. If the view's options contain templates, only those are used. The template can
 * access the caller's block as "@block", and the caller's named values as "@name".
 */
function partial(
  this: unknown,
  name: string,
  data: unknown,
  { hash, fn, data: callerData }: Partial<HelperOptions>,
): Handlebars.SafeString {
  const own: Record<string, Handlebars.TemplateDelegate> | undefined =
    hash?.view?.options?.templateOptions?.partials;
  const template = own ? own[name] : app.template.get(name);
  const block = fn && new Handlebars.SafeString(fn(this));
  const templateData = { ...Handlebars.createFrame(callerData ?? {}), ...hash, block };
  return new Handlebars.SafeString(template ? render(template, data, { data: templateData }) : '');
}
