/**
 * Gives an open menu the focus, and closes it at the next touch of the page or with Escape. The result gives the page
 * back, and the focus to whoever had it.
 */
export function takePage(menu: HTMLElement, close: () => void): () => void {
  const page = document.querySelector('#wrapper');
  const opener = document.activeElement;
  const opening = new AbortController();
  const whileOpen = { capture: true, signal: opening.signal };

  const onTouch = (event: Event) => {
    const target = event.target instanceof Element ? event.target : null;
    const isInside = menu.contains(target);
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
  document.addEventListener('keydown', ({ key }) => key === 'Escape' && close(), whileOpen);

  if (!page?.contains(menu)) page?.toggleAttribute('inert', true);
  menu.tabIndex = -1;
  menu.focus();
  return () => {
    opening.abort();
    page?.toggleAttribute('inert', false);
    if (opener instanceof HTMLElement) opener.focus();
  };
}
