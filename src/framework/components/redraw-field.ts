import { isTextInput } from '../utils/browser';
import type { Field } from './field';

/** Renders a field. If the user is typing in it, waits until they leave the input. */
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

/** The field's input if the user is typing in it. The record only gets the text when they leave the input. */
export function getTypedInput({ el }: Field): HTMLInputElement | HTMLTextAreaElement | undefined {
  const input = document.activeElement;
  return isTextInput(input) && el.contains(input) && input.value !== input.defaultValue ? input : undefined;
}
