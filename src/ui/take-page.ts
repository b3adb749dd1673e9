import type { ActiveComponent } from '../app/screens/active-components';
import { app } from '../framework/app';

/**
 * Gives an open menu the focus, and closes it at the next touch of the page, with Escape or the device's Back button.
 * The result gives the page back, and the focus to whoever had it.
 */
export function takePage(menu: ActiveComponent & { el: HTMLElement }, close: () => void): () => void {
  const { el } = menu;
  const page = document.querySelector('#wrapper');
  const opener = document.activeElement;
  const opening = new AbortController();
  const whileOpen = { capture: true, signal: opening.signal };

  const onTouch = (event: Event) => {
    // A question that has come up over the menu takes its answer itself.
    if (findQuestion()) return;
    const target = event.target instanceof Element ? event.target : null;
    const isInside = el.contains(target);
    // A swipe in the menu scrolls it, and its handles are for keyboards.
    if (isInside && (event.type !== 'click' || target?.closest('.grip'))) return;
    if (!isInside) {
      // Nothing else happens there: on the menu's own button the touch would open it again.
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
  if (!page?.contains(el)) page?.toggleAttribute('inert', true);
  el.tabIndex = -1;
  el.focus();
  return () => {
    opening.abort();
    app.activeComponents.remove(menu);
    page?.toggleAttribute('inert', false);
    // With the next frame: the menu may just lead to another screen, and then nothing is worth laying out here.
    requestAnimationFrame(() => opener instanceof HTMLElement && giveFocus(opener));
  };
}

/** A dialog lies over every menu. It can also be the phone's own. */
const findQuestion = () => document.querySelector('dialog[open]');

/** When the menu has led to a question, the focus comes back after that. */
function giveFocus(opener: HTMLElement): void {
  const question = findQuestion();
  if (!question) {
    opener.focus();
    return;
  }
  question.addEventListener(
    'close',
    () => {
      // The answer may have led to another screen.
      if (document.activeElement === document.body) giveFocus(opener);
    },
    { once: true },
  );
}
