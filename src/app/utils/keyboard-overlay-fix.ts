import { app } from '../../framework/app';
import { hasNativeBridge } from '../../plugins/native-bridge';

/** Viewport settings that let the page extend behind the keyboard. */
const WHOLE_SCREEN_ENTRIES = /(?:,\s*)?(?:viewport-fit=cover|\bheight=\d+)/g;

/** Removes the listeners when the fix is switched off. */
let listening: AbortController | undefined;

/**
 * On an iPhone, the keyboard covers the lower part of the page, and the page scrolls when a text input has the focus.
 * While this fix is on, the input, or the view around it, fills the space above the keyboard and the page doesn't
 * scroll.
 */
export function toggleKeyboardOverlayFix({
  isEnabled,
  inputSelector,
}: {
  isEnabled: boolean;
  inputSelector?: string;
}): void {
  if (!app.platform.ios || !hasNativeBridge()) return;
  if (!isEnabled) {
    listening?.abort();
    listening = undefined;
  } else if (inputSelector && !listening) {
    listening = new AbortController();
    keepAboveKeyboard(inputSelector, listening.signal);
  }
}

function keepAboveKeyboard(selector: string, signal: AbortSignal): void {
  const viewport = document.querySelector<HTMLMetaElement>('meta[name=viewport]');
  const initialContent = viewport?.content ?? '';
  const setViewport = (content: string) => viewport?.setAttribute('content', content);
  const release = () => {
    setViewport(initialContent);
    for (const input of findInputs(selector)) input.style.height = '100%';
  };
  window.addEventListener('scroll', stayAtTop, { capture: true, signal });
  window.addEventListener(
    'keyboardWillShow',
    () => setViewport(initialContent.replace(WHOLE_SCREEN_ENTRIES, '')),
    { signal },
  );
  window.addEventListener('keyboardDidShow', () => fillSpaceAbove(selector), { signal });
  window.addEventListener('keyboardWillHide', release, { signal });
  signal.addEventListener('abort', release);
}

function stayAtTop(event: Event): void {
  event.preventDefault();
  window.scrollTo(0, 0);
}

function fillSpaceAbove(selector: string): void {
  const [input, another] = findInputs(selector);
  if (!input || another) return;
  const visibleHeight = window.visualViewport?.height ?? window.innerHeight;
  input.style.height = `${visibleHeight - input.getBoundingClientRect().top}px`;
  if (input instanceof HTMLTextAreaElement && input.selectionEnd === input.value.length)
    input.scrollTop = input.scrollHeight;
}

function findInputs(selector: string): HTMLElement[] {
  return Array.from(document.querySelectorAll<HTMLElement>(selector));
}
