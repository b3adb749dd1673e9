import { escapeRegExp } from 'lodash-es';
import { getValidationMessages } from '../../fields/base/validation-messages';
import type { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import type { ValidationErrors } from '../../framework/records/bean-validation';
import type { TarvoView } from '../../ui/tarvo-view';

const CONTROLS = 'input, select, textarea, button, a[href]';

/** Alerts that speak of what is entered in a form. */
const VALUE_ALERTS = ['validation_error', 'changes_merged'];

/** Takes away what was said of the values: they are changed or left. */
export function dismissValueAlerts(): void {
  for (const key of VALUE_ALERTS) app.alert.dismiss(key);
}

/** Brings the first field with an error into view, ready to be corrected. */
export function revealFirstError(form: HTMLElement): void {
  const field = form.querySelector('.field.error');
  field?.scrollIntoView({ block: 'center' });
  field?.querySelector<HTMLElement>(CONTROLS)?.focus({ preventScroll: true });
}

/** What is wrong with values that the user can't correct in this form, each with its label. */
export function describeHiddenErrors(view: TarvoView, errors: ValidationErrors): string[] {
  const isMarked = (name: string) => view.getField(name)?.el.querySelector('.error:not(.disabled)');
  const hidden = Object.entries(errors).filter(([name]) => !isMarked(name));
  return hidden.map(([name, broken]) => {
    const label = view.model?.getFieldDefinition(name)?.vname ?? name;
    return `${app.lang.get(label, view.module)}: ${getValidationMessages(broken).join(' ')}`;
  });
}

/** The app's rules behind the server's codes for values that it refuses. */
const RULES: Record<string, string> = { missing_parameter: 'required' };

/** The fields whose values the server has refused, as far as its message names some that the form shows. */
export function readRefusal(view: TarvoView, { code = '', message }: HttpError): ValidationErrors {
  const names = [...view.fields.values()].map(({ name }) => name);
  const refused = names.filter((name) => new RegExp(`\\b${escapeRegExp(name)}\\b`).test(message));
  return Object.fromEntries(refused.map((name) => [name, { [RULES[code] ?? 'refused']: message }]));
}
