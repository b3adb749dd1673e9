import { getValidationMessages } from '../../fields/base/validation-messages';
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
  const isMarked = (name: string) =>
    !view.getFieldState(view.model, name).isHidden &&
    view.getField(name)?.el.querySelector('.error:not(.disabled)');
  const hidden = Object.entries(errors).filter(([name]) => !isMarked(name));
  return hidden.map(([name, broken]) => {
    const label = view.model?.getFieldDefinition(name)?.vname ?? name;
    return `${app.lang.get(label, view.module)}: ${getValidationMessages(broken).join(' ')}`;
  });
}
