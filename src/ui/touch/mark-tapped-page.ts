import { isTextInput } from '../../framework/utils/browser';

/**
 * Marks the page until the user uses keys, and again from the next tap on, so that no frame shows where the focus is.
 * Browsers see to this themselves, but WebKit frames whatever gets the focus from a script: the first entry of a menu or
 * dialog, and the button that opened it.
 */
export function markTappedPage(): void {
  const { classList } = document.documentElement;
  const mark = () => classList.add('tapped');
  mark();
  document.addEventListener('pointerdown', mark, { capture: true });
  const onKeyDown = ({ key, target }: KeyboardEvent) => {
    // Phones type, too.
    if (key === 'Tab' || !isTextInput(target)) classList.remove('tapped');
  };
  document.addEventListener('keydown', onKeyDown, { capture: true });
}
