import { isWebAddress } from '../utils/urls';

/** Opens a page like `window.open`. The browser may block it. */
export type PageOpener = (url: string, target: string, features: string) => Window | null;

const FEATURES = 'width=600,height=400,centerscreen=1,resizable=1';
/** Milliseconds between two checks whether the user has closed the page. */
const LOOK_TIME = 500;

/**
 * Lets the user sign in on a page of the server. Resolves with the tokens that the page sends, or with nothing if the
 * user closes it.
 */
export function askLoginPage(open: PageOpener, url: string): Promise<unknown> {
  const page = isWebAddress(url) ? open(url, '_blank', FEATURES) : null;
  return new Promise((resolve) => {
    const finish = (answer?: unknown) => {
      clearInterval(looking);
      removeEventListener('message', listen);
      page?.close();
      resolve(answer);
    };
    // Any page can send messages, so only accept those from the server that hosts the app.
    const listen = ({ origin, source, data }: MessageEvent) => {
      if (origin === location.origin && source === page) finish(parse(data));
    };
    const looking = setInterval(() => {
      if (!page || page.closed) finish();
    }, LOOK_TIME);
    addEventListener('message', listen);
  });
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
