import { app } from '../app';
import { buildUrl } from '../utils/urls';

/** Applies the server's styles on top of the app's own, then calls back, even if there are none. */
export function loadServerStyles(goOn: () => void): void {
  const { platform, themeName, loadCss } = app.config;
  const success = ({ url = [], text = [] }: { url?: string[]; text?: string[] }) => {
    if (loadCss === 'url') document.head.append(...url.map(createLink));
    else document.head.append(...text.map(createStyle));
  };
  app.api.css(platform, themeName, { success, error: () => {}, complete: goOn });
}

function createLink(url: string): HTMLLinkElement {
  return Object.assign(document.createElement('link'), { rel: 'stylesheet', href: buildUrl(url) });
}

function createStyle(text: string): HTMLStyleElement {
  return Object.assign(document.createElement('style'), { textContent: text });
}
