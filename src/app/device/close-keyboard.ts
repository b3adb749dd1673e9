import { holdCursor } from './hold-cursor';

/** What had the focus before the keyboard was closed. The weak reference lets go of screens that are closed. */
let last:
  | { id: string; element: WeakRef<HTMLElement>; placeCursor: ReturnType<typeof holdCursor> }
  | undefined;

/** Closes the on-screen keyboard by removing the focus from the active input. */
export function closeKeyboard(): void {
  const { activeElement } = document;
  if (!(activeElement instanceof HTMLElement)) return;
  last = {
    id: activeElement.id,
    element: new WeakRef(activeElement),
    placeCursor: holdCursor(activeElement),
  };
  activeElement.blur();
}

/** Returns the focus and the cursor to where they were, because the user stays on the screen. */
export function returnFocus(): void {
  const element = last?.element.deref();
  // A field is drawn again after its value has changed.
  const current = element?.isConnected ? element : last && document.getElementById(last.id);
  current?.focus();
  last?.placeCursor(current ?? undefined);
}
