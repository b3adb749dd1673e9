import type { ActiveComponent } from '../app/screens/active-components';
import { app } from '../framework/app';

/**
 * Gives an open menu the focus. Closes it on the next touch outside, with Escape or the device's Back button. The
 * returned function releases the page and restores the previous focus.
 */
export function takePage(menu: ActiveComponent & { el: HTMLElement }, close: () => void): () => void {
  const { el } = menu;
  const page = document.querySelector('#wrapper');
  const opener = document.activeElement;
  const opening = new AbortController();
  const whileOpen = { capture: true, signal: opening.signal };

  const onTouch = (event: Event) => {
    // A dialog over the menu handles its own input.
    if (findQuestion()) return;
    const target = event.target instanceof Element ? event.target : null;
    const isInside = el.contains(target);
    // A swipe inside the menu scrolls it, and its handles are for keyboard users.
    if (isInside && (event.type !== 'click' || target?.closest('.grip'))) return;
    if (!isInside) {
      // Ignore the rest of this touch. On the menu's own button it would open the menu again.
      event.preventDefault();
      event.stopPropagation();
    }
    close();
  };
  for (const name of ['click', 'swipeLeft', 'swipeRight'])
    document.addEventListener(name, onTouch, whileOpen);
  const onKeyDown = ({ key }: KeyboardEvent) => {
    if (key === 'Escape' && !findQuestion()) close();
  };
  document.addEventListener('keydown', onKeyDown, whileOpen);

  app.activeComponents.add(menu);
  el.tabIndex = -1;
  // Nothing hidden may have the focus.
  el.focus();
  if (page && !page.contains(el)) hidePage(page, el, whileOpen);
  return () => {
    opening.abort();
    app.activeComponents.remove(menu);
    page?.removeAttribute('aria-hidden');
    // Wait for the next frame. The menu may be opening another screen, so a layout now would be wasted.
    requestAnimationFrame(() => opener instanceof HTMLElement && giveFocus(opener));
  };
}

/**
 * Hides the page from screen readers, and keeps the focus in the menu. The attribute "inert" would do both, but the browser
 * would work out the styles of the whole page again.
 */
function hidePage(page: Element, menu: HTMLElement, whileOpen: AddEventListenerOptions): void {
  let isBackwards = false;
  const onKeyDown = ({ shiftKey }: KeyboardEvent) => {
    isBackwards = shiftKey;
  };
  const onFocus = ({ target }: FocusEvent) => {
    if (!(target instanceof Node && page.contains(target))) return;
    const last = [...menu.querySelectorAll<HTMLElement>('a, button:enabled')].at(-1);
    (isBackwards && last ? last : menu).focus();
  };
  document.addEventListener('keydown', onKeyDown, whileOpen);
  document.addEventListener('focusin', onFocus, whileOpen);
  page.setAttribute('aria-hidden', 'true');
}

/** A dialog lies over every menu. It can also be the phone's own. */
const findQuestion = () => document.querySelector('dialog[open]');

/** Restores the focus. If the menu has opened a dialog, waits until that is closed. */
function giveFocus(opener: HTMLElement): void {
  const question = findQuestion();
  if (!question) {
    opener.focus();
    return;
  }
  question.addEventListener(
    'close',
    () => {
      // The answer may have opened another screen.
      if (document.activeElement === document.body) giveFocus(opener);
    },
    { once: true },
  );
}
