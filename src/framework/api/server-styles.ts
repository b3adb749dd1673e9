import { app } from '../app';
import { buildUrl } from '../utils/urls';

/** Lays the server's styles over the app's own, then goes on, also without them. */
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
