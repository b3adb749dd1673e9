/** The elements with which users enter a value. */
export const CONTROLS = 'input, select, textarea';

/**
 * Returns what the user has entered in a field's control, whichever kind it is: true or false for a check box, the
 * chosen value for radio buttons, and a list for several check boxes with the same name.
 */
export function getEnteredValue($controls: JQuery): unknown {
  const control = $controls.get(0);
  if (!(control instanceof HTMLInputElement) || !['radio', 'checkbox'].includes(control.type)) {
    return $controls.val();
  }
  const { type, name, checked } = control;
  const group = $controls.get().filter((each): each is HTMLInputElement => isButtonOf(each, { type, name }));
  const chosen = group.filter((button) => button.checked).map(({ value }) => value);
  if (type === 'radio') return chosen[0] ?? '';
  return group.length > 1 ? chosen : checked;
}

function isButtonOf(element: HTMLElement, { type, name }: { type: string; name: string }): boolean {
  return element instanceof HTMLInputElement && element.type === type && element.name === name;
}
