import { setCookie } from '../utils/browser';

declare module '../app' {
  interface Services {
    cookie: CookieStore;
  }
}

/** Cookies of a page next to the app's, for extensions that share values with that page. Empty until it has loaded. */
export class CookieStore {
  #frame?: HTMLIFrameElement;

  has(name: string): boolean {
    return this.get(name) !== undefined;
  }

  get(name: string): string | undefined {
    const cookies = this.#frame?.contentDocument?.cookie.split('; ') ?? [];
    const entry = cookies.find((cookie) => cookie.startsWith(`${encodeURIComponent(name)}=`));
    return entry && decodeURIComponent(entry.slice(entry.indexOf('=') + 1));
  }

  set(name: string, value: string): void {
    setCookie(name, value, { path: getPagePath() });
  }

  cut(name: string): void {
    setCookie(name, '', { path: getPagePath(), days: -1 });
  }

  // For extensions

  /** Loads the page in a hidden frame and calls back when its cookies can be read. */
  initAsync(callback: () => void): void {
    this.#frame = document.createElement('iframe');
    this.#frame.hidden = true;
    this.#frame.src = getPagePath();
    this.#frame.addEventListener('load', callback, { once: true });
    document.body.append(this.#frame);
  }
}

function getPagePath(): string {
  return location.pathname.replace(/[^/]*$/, 'cookie.html');
}
