import type { Field } from './field';

/** Draws a field anew, but not under the hands of somebody who is typing there: then it waits for the end of that. */
export function redrawField(field: Field): void {
  const input = getTypedInput(field);
  if (!input) {
    field.render();
    return;
  }
  const render = () => {
    if (!field.disposed) field.render();
  };
  input.addEventListener('blur', render, { once: true });
}

/** The input of a field in which somebody is typing: the record learns of it at the end of that. */
export function getTypedInput({ el }: Field): HTMLInputElement | HTMLTextAreaElement | undefined {
  const input = document.activeElement;
  const isText = input instanceof HTMLInputElement || input instanceof HTMLTextAreaElement;
  return isText && el.contains(input) && input.value !== input.defaultValue ? input : undefined;
}
