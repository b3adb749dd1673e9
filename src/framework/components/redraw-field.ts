import type { Field } from './field';

/** Draws a field anew, but not under the hands of somebody who is typing there: then it waits for the end of that. */
export function redrawField(field: Field): void {
  const input = document.activeElement;
  const isText = input instanceof HTMLInputElement || input instanceof HTMLTextAreaElement;
  const isTyping = isText && field.el.contains(input) && input.value !== input.defaultValue;
  if (!isTyping) {
    field.render();
    return;
  }
  const render = () => {
    if (!field.disposed) field.render();
  };
  input.addEventListener('blur', render, { once: true });
}
