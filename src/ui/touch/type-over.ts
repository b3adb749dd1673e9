import { isTextInput } from '../../framework/utils/browser';
import { goToEnd } from '../keep-focus';

/**
 * Selects the text of an input that gets the focus inside an element of class "typed-over": a number or a suggested name.
 * What the user types replaces it, instead of mixing with it. Another tap sets the cursor. In all other inputs, a tap on
 * the label puts the cursor behind the text.
 */
export function typeOver(): void {
  let pressed: EventTarget | null = null;
  let last: WeakRef<EventTarget> | undefined;
  const onPress = ({ target }: MouseEvent) => {
    pressed = target;
  };
  document.addEventListener('mousedown', onPress, { capture: true });
  document.addEventListener('focusin', ({ target: input }) => {
    const isTapped = input === pressed;
    pressed = null;
    // The cursor stays when the focus returns after a question, or from another app.
    if (!isTextInput(input) || (input === last?.deref() && !isTapped)) return;
    last = new WeakRef(input);
    const { selectionStart } = input;
    // Check boxes have no cursor.
    if (selectionStart === null) return;
    if (!input.closest('.typed-over')) {
      if (!isTapped && !selectionStart) goToEnd();
      return;
    }
    const selectAll = () => {
      // On iPhones, `select()` only moves the cursor.
      if (input.selectionStart === input.selectionEnd) input.setSelectionRange(0, input.value.length);
    };
    selectAll();
    // Some web views only set the cursor after the input has got the focus.
    if (isTapped) input.addEventListener('click', selectAll, { once: true });
  });
}
