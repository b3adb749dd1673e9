/** Blocks with space around them. Outlook writes every line as a paragraph without space. */
const PARAGRAPHS = 'blockquote, h1, h2, h3, h4, h5, h6, hr, p:not(.MsoNormal), pre';
const OTHER_BLOCKS = 'div, li, p, table, tr';
/** Elements that show the line breaks of their source. */
const PREFORMATTED = 'pre, [style*="pre-"]';

/** Ends a line. Only lines with a no-break space count as empty lines; all others come from the markup. */
const LINE_END = '\xa0\n';
/** Stands between two cells of a table until their texts are complete. */
const BORDER = '\x1f';

/** Returns HTML as plain text that reads like the original: with paragraphs, lists, tables, and where links lead. */
export function getReadableText(html: string): string {
  if (!/[<&]/.test(html)) return html.trim();
  const { body } = new DOMParser().parseFromString(html, 'text/html');
  const surround = (selector: string, before: string, after = '') => {
    for (const element of body.querySelectorAll(selector)) {
      element.before(before);
      element.after(after);
    }
  };
  for (const hidden of body.querySelectorAll('script, style')) hidden.remove();
  joinSourceLines(body);
  for (const link of body.querySelectorAll('a')) nameTarget(link);
  for (const list of body.querySelectorAll('ol, ul')) {
    [...list.children].forEach((item, index) => {
      item.prepend(list instanceof HTMLOListElement ? `${list.start + index}. ` : '• ');
    });
  }
  surround(':is(td, th) + *', BORDER);
  surround('br', LINE_END);
  surround(OTHER_BLOCKS, '\n', '\n');
  surround(PARAGRAPHS, `\n${LINE_END}`, `\n${LINE_END}`);
  const lines = (body.textContent ?? '').split('\n').filter((line) => /[^ \t]/.test(line));
  return lines
    .map(tidyLine)
    .join('\n')
    .replace(/^(•|\d+\.)\n+/gm, '$1 ')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
}

/** Many mail programs break long lines of their HTML. */
function joinSourceLines(body: HTMLElement): void {
  const texts = document.createTreeWalker(body, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    const { currentNode: text } = texts;
    const isShown = text.parentElement?.closest(PREFORMATTED);
    text.textContent = (text.textContent ?? '').replaceAll('\n', isShown ? LINE_END : ' ');
  }
}

/** Adds the site that a link leads to, unless its text names it. */
function nameTarget(link: HTMLAnchorElement): void {
  const { host, textContent } = link;
  if (host && host !== location.host && !textContent?.includes(host)) link.append(` (${host})`);
}

function tidyLine(line: string): string {
  const cells = line.split(BORDER).map((cell) => cell.replace(/\s+/g, ' ').trim());
  return cells.filter(Boolean).join(' · ');
}
