import { escapeRegExp } from 'lodash-es';
import { getValidationMessages } from '../../fields/base/validation-messages';
import type { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import type { ValidationErrors } from '../../framework/records/bean-validation';
import type { TarvoView } from '../../ui/tarvo-view';

const CONTROLS = 'input, select, textarea, button, a[href]';

/** Alerts about the values in a form. */
const VALUE_ALERTS = ['validation_error', 'changes_merged'];

/** Closes alerts about the values, because the user has changed them or left the form. */
export function dismissValueAlerts(): void {
  for (const key of VALUE_ALERTS) app.alert.dismiss(key);
}

/** Milliseconds in which the keyboard opens. */
const KEYBOARD_TIME = 1000;

/** Scrolls to the first field with an error and focuses it. */
export function revealFirstError(form: HTMLElement): void {
  const field = form.querySelector('.field.error');
  if (!field) return;
  const scroll = () => field.scrollIntoView({ block: 'center' });
  scroll();
  field.querySelector<HTMLElement>(CONTROLS)?.focus({ preventScroll: true });
  // The keyboard leaves less room, and an alert would cover the field at its end.
  window.visualViewport?.addEventListener('resize', scroll, { once: true });
  setTimeout(() => window.visualViewport?.removeEventListener('resize', scroll), KEYBOARD_TIME);
}

/** Describes errors in values that this form doesn't let the user correct, each with its label. */
export function describeHiddenErrors(view: TarvoView, errors: ValidationErrors): string[] {
  const isMarked = (name: string) => view.getField(name)?.el.querySelector('.error:not(.disabled)');
  const hidden = Object.entries(errors).filter(([name]) => !isMarked(name));
  return hidden.map(([name, broken]) => {
    const label = view.model?.getFieldDefinition(name)?.vname ?? name;
    return `${app.lang.get(label, view.module)}: ${getValidationMessages(broken).join(' ')}`;
  });
}

/** Maps the server's error codes for rejected values to the app's validation rules. */
const RULES: Record<string, string> = { missing_parameter: 'required' };

/** Finds the fields whose values the server rejected, if its message names fields of this form. The text says why. */
export function findRefusedFields(
  view: TarvoView,
  { code = '', message }: HttpError,
  text: string,
): ValidationErrors {
  const names = [...view.fields.values()].map(({ name }) => name);
  const refused = names.filter((name) => new RegExp(`\\b${escapeRegExp(name)}\\b`).test(message));
  return Object.fromEntries(refused.map((name) => [name, { [RULES[code] ?? 'refused']: text }]));
}
