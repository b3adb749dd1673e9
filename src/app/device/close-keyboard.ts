/** Closes the on-screen keyboard by removing the focus from the active input. */
export function closeKeyboard(): void {
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
}
