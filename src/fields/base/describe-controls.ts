/** Inputs, and the buttons that open something to choose a value or write a text. */
export const ENTRIES = 'input, select, textarea, .field__choice, .field__pick, .field--htmleditable__open';

/** Adds an element to what screen readers say about controls, or takes it away again. */
export function describeControls($controls: JQuery, id: string, isDescribed = true): void {
  for (const control of $controls.get()) {
    const others = (control.getAttribute('aria-describedby') ?? '')
      .split(' ')
      .filter((each) => each && each !== id);
    const ids = isDescribed ? [...others, id] : others;
    if (ids.length) control.setAttribute('aria-describedby', ids.join(' '));
    else control.removeAttribute('aria-describedby');
  }
}
