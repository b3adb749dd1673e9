import { holdCursor } from '../app/device/hold-cursor';
import { isTextInput } from '../framework/utils/browser';

/** What can have the focus. A screen's heading gets it when the screen opens, for screen readers. */
const CONTROLS = 'a[href], button, input, select, textarea, h1';

/**
 * Renders an element again. If a control in it had the focus, its replacement gets the focus and the cursor position.
 * Without a replacement from `findAgain`, that is the control in the same place.
 */
export function keepFocus(
  $element: JQuery,
  draw: () => void,
  findAgain?: (former: Element) => HTMLElement | undefined,
): void {
  const active = document.activeElement ?? document.body;
  const controls: Element[] = $element.find(CONTROLS).get();
  const place = controls.indexOf(active);
  const placeCursor = holdCursor(active);
  draw();
  const find = (control: Element) =>
    findAgain?.(control) ?? $element.find(CONTROLS).get(controls.indexOf(control));
  if (place < 0) followTab(controls, find);
  else {
    const successor = find(active);
    successor?.focus();
    placeCursor(successor);
  }
}

/**
 * Renders an element without the part whose delete button was pressed. The button of the next part gets the focus, or
 * the one that adds parts behind the last.
 */
export function passFocusOn($element: JQuery, buttons: string, draw: () => void): void {
  const place = $element.find(buttons).index(document.activeElement ?? document.body);
  draw();
  if (place >= 0) $element.find(buttons).get(place)?.focus({ preventScroll: true });
}

/**
 * Remembers the text that is being typed, as it is: without the formats that the record gives it. The returned function
 * gives the focus to the control's replacement, and goes on with the text there.
 */
export function holdTyping(control: Element | null): (successor?: HTMLElement) => void {
  const placeCursor = holdCursor(control);
  if (!isTextInput(control)) return (successor) => successor?.focus();
  const { value, defaultValue } = control;
  return (successor) => {
    successor?.focus();
    if (!isTextInput(successor)) return;
    document.execCommand('selectAll');
    // Afterwards the cursor is at the end, also in inputs that don't tell its position.
    document.execCommand('insertText', false, value === defaultValue ? successor.value : value);
    placeCursor(successor);
  };
}

/** Finds the replacement of a control, which can have been replaced itself since. */
const successors = new WeakMap<Element, () => HTMLElement | undefined>();

/** Notes how to find the replacement of a control, before it is drawn again. */
export function noteSuccessor(control: Element, find: () => HTMLElement | undefined): void {
  successors.set(control, find);
}

/**
 * The user may just be leaving an input for a control that is replaced now. The browser changes the value first, and then
 * tells where the focus was to go.
 */
export function followTab(controls: Element[], find: (former: Element) => HTMLElement | undefined): void {
  for (const control of controls) noteSuccessor(control, () => find(control));
  // An input that is replaced, too, is no longer in the document.
  const inputs = [document, ...controls] as HTMLElement[];
  for (const input of inputs) input.addEventListener('focusout', goToSuccessor, { once: true });
}

function goToSuccessor({ relatedTarget }: FocusEvent): void {
  const successor = relatedTarget instanceof Element && findSuccessor(relatedTarget);
  if (!successor) return;
  successor.focus();
  goToEnd();
}

/** Goes on at the end of the text in the focused input. The browser puts the cursor before it, unless the text is selected. */
export function goToEnd(): void {
  const selection = getSelection();
  if (!String(selection)) selection?.modify('move', 'forward', 'documentboundary');
}

/** Returns the replacement of a control that is no longer in the document. */
export function findSuccessor(control: Element): HTMLElement | undefined {
  if (control.isConnected) return undefined;
  const next = successors.get(control)?.();
  successors.delete(control);
  return next && (findSuccessor(next) ?? next);
}

/** Where the user goes on after the dialogs that are open. */
const held: Element[] = [];

/** The control where the user is, or where they go on after a dialog. */
export function getPlace(): Element {
  return held[0] ?? document.activeElement ?? document.body;
}

/**
 * Remembers where the user is before a dialog opens. The returned function lets them go on there. The browser only gives back
 * the focus, without the cursor, and not to a control that was drawn again in the meantime.
 */
export function holdFocus(): () => void {
  const control = document.activeElement ?? document.body;
  const placeCursor = holdCursor(control);
  held.push(control);
  return () => {
    held.splice(held.indexOf(control), 1);
    const successor = findSuccessor(control);
    successor?.focus({ preventScroll: true });
    placeCursor(successor ?? control);
  };
}
