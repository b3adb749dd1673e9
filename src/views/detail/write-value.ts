import { isEmpty } from 'lodash-es';
import type { TarvoField } from '../../fields/base/tarvo-field';
import { app } from '../../framework/app';
import { type FieldSettings, getFieldLabel } from '../../framework/components/field-settings';
import { render } from '../../framework/components/template-registry';
import type { ViewField } from '../../framework/metadata/metadata-types';
import type { TarvoView } from '../../ui/tarvo-view';

/**
 * Writes a field of a record's screen from the template that its component would take. Gives nothing when there is
 * more to do than to show a value: that is up to the component.
 */
export function writeValue(viewField: ViewField, view: TarvoView): string | undefined {
  const { model, action } = view;
  const { name = '' } = viewField;
  const isPlain = app.acl.hasAccessToModel(action, model, name) && isEmpty(model?.get('_erased_fields'));
  if (!model || !isPlain) return undefined;
  const { module } = model;
  const field: FieldSettings = { ...model.getFieldDefinition(name), ...viewField, name };
  const { type = '' } = field;
  const fieldClass = app.view.declareComponent('field', type, { module });
  const isText = Object.hasOwn(fieldClass, 'detailValue') && !field.view && !field.css_class && !field.events;
  // All field classes of the app extend this one.
  const shown = isText && (fieldClass as typeof TarvoField).detailValue?.(model.get(name), field, model);
  const template =
    app.template.getField(type, view.name, module, view.fallbackFieldTemplate) ??
    app.template.getField('base', view.fallbackFieldTemplate, module);
  if (!shown || !template) return undefined;
  return render(template, { type, label: getFieldLabel(field, module), ...shown });
}
