import DOMPurify from 'dompurify';

/** HTML that can't do anything, with its style sheets apart from its content. */
export interface CleanHtml {
  styles: string;
  body: string;
}

/** Nobody fills in a form inside of a text, except by mistake. */
const FORBIDDEN = ['form', 'input', 'button', 'select', 'option', 'textarea'];

/**
 * Leaves of foreign HTML what is there to be read: no scripts, handlers, frames and forms. Everything that is shown,
 * edited or pasted goes through here.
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

/** What loads something. An escaped name could be any of these. */
const LOADS = /url\(|image(-set)?\(|src\(|\\/i;

/** A rule can tell what stands in an attribute, such as the token of a picture, by what it loads. */
function dropLoadingRules(css: string): string {
  const sheet = new CSSStyleSheet();
  // Rules that import other sheets are left out by the browser.
  sheet.replaceSync(css);
  const rules = [...sheet.cssRules].map(({ cssText }) => cssText).filter((rule) => !LOADS.test(rule));
  // A text in a rule could end the sheet.
  return rules.join('\n').replaceAll('</', '<\\/');
}
