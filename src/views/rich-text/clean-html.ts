import DOMPurify from 'dompurify';

/** Safe HTML, with its style sheets separate from its content. */
export interface CleanHtml {
  styles: string;
  body: string;
}

/** Users would only fill in a form inside a text by mistake. */
const FORBIDDEN = ['form', 'input', 'button', 'select', 'option', 'textarea'];

/**
 * Reduces foreign HTML to readable content, without scripts, event handlers, frames and forms. All HTML that is
 * shown, edited or pasted goes through this function.
 */
export function cleanHtml(html: string): CleanHtml {
  const page = DOMPurify.sanitize(html, {
    USE_PROFILES: { html: true },
    WHOLE_DOCUMENT: true,
    RETURN_DOM: true,
    FORBID_TAGS: FORBIDDEN,
    ADD_ATTR: ['target'],
  });
  const sheets = [...(page?.querySelectorAll('style') ?? [])];
  const styles = sheets.map((sheet) => dropLoadingRules(sheet.textContent ?? '')).join('');
  for (const sheet of sheets) sheet.remove();
  return { styles: styles && `<style>${styles}</style>`, body: page?.querySelector('body')?.innerHTML ?? '' };
}

/** CSS that loads something. An escaped name could be any of these. */
const LOADS = /url\(|image(-set)?\(|src\(|\\/i;

/**
 * Removes rules that load something. A rule could use that to leak the value of an attribute, such as the token of a
 * picture.
 */
function dropLoadingRules(css: string): string {
  const sheet = new CSSStyleSheet();
  // The browser itself ignores rules that import other sheets.
  sheet.replaceSync(css);
  const rules = [...sheet.cssRules].map(({ cssText }) => cssText).filter((rule) => !LOADS.test(rule));
  // A string in a rule could close the style element.
  return rules.join('\n').replaceAll('</', '<\\/');
}
