import { uniqueId } from 'lodash-es';
import { app } from '../../framework/app';
import { render } from '../../framework/components/template-registry';
import type { ValidationErrors } from '../../framework/records/bean-validation';
import { describeControls, ENTRIES } from './describe-controls';

/** Shows the validation messages below a field and replaces the previous ones. */
export function showValidationMessages($field: JQuery, errors?: ValidationErrors[string]): void {
  showMessages($field, errors ? getValidationMessages(errors) : []);
}

export function showMessages($field: JQuery, messages: string[]): void {
  const $boxes = $field.find('.field').removeClass('error');
  const $inputs = $boxes.find('input, select, textarea').removeAttr('aria-invalid');
  const $entries = $boxes.find(ENTRIES);
  const findTexts = () => $boxes.children('.field__error-message');
  for (const { id } of findTexts().get()) describeControls($entries, id, false);
  findTexts().remove();
  const template = app.template.get('edit-field-error');
  if (!messages.length || !template) return;
  $inputs.attr('aria-invalid', 'true');
  $boxes.addClass('error').append(render(template, { messages }));
  // They are also read when the user returns to the field.
  for (const text of findTexts().get()) {
    text.id = uniqueId('error');
    describeControls($entries, text.id);
  }
}

/** Returns one message for each broken rule. */
export function getValidationMessages(errors: ValidationErrors[string]): string[] {
  return Object.entries(errors).map(([rule, detail]) => getMessage(rule, detail));
}

/** The label of the broken rule. A rule without a label can bring its own text. */
function getMessage(rule: string, detail: unknown): string {
  const message = app.error.getErrorString(rule, typeof detail === 'object' ? { ...detail } : String(detail));
  return message === rule && typeof detail === 'string' && detail ? detail : message;
}
