const BLOCKS = 'blockquote, br, div, h1, h2, h3, h4, h5, h6, hr, li, p, pre, td, tr';
/** Elements that show the line breaks of their source. */
const PREFORMATTED = 'pre, [style*="pre-"]';

/** Returns HTML as plain text with the lines that a reader sees. */
export function getReadableText(html: string): string {
  if (!/[<&]/.test(html)) return html.trim();
  const { body } = new DOMParser().parseFromString(html, 'text/html');
  for (const hidden of body.querySelectorAll('script, style')) hidden.remove();
  joinSourceLines(body);
  for (const block of body.querySelectorAll(BLOCKS)) {
    block.before('\n');
    block.after('\n');
  }
  return (body.textContent ?? '')
    .replace(/[^\S\n]+/g, ' ')
    .replace(/\s*\n\s*/g, '\n')
    .trim();
}

/** Many mail programs break long lines of their HTML. */
function joinSourceLines(body: HTMLElement): void {
  const texts = document.createTreeWalker(body, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    const { currentNode: text } = texts;
    if (text.parentElement?.closest(PREFORMATTED)) continue;
    text.textContent = (text.textContent ?? '').replaceAll('\n', ' ');
  }
}
