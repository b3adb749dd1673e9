import { isWebAddress } from '../utils/urls';

/** Opens a page as `window.open` does; the browser may keep it from opening. */
export type PageOpener = (url: string, target: string, features: string) => Window | null;

const FEATURES = 'width=600,height=400,centerscreen=1,resizable=1';
/** Milliseconds between two looks at whether the user has closed the page. */
const LOOK_TIME = 500;

/** Has the user sign in on a page of the server, and gives the tokens that it sends: none when the user closes it. */
export function askLoginPage(open: PageOpener, url: string): Promise<unknown> {
  const page = isWebAddress(url) ? open(url, '_blank', FEATURES) : null;
  return new Promise((resolve) => {
    const finish = (answer?: unknown) => {
      clearInterval(looking);
      removeEventListener('message', listen);
      page?.close();
      resolve(answer);
    };
    // Any page can send messages: only the server that the app lies on is believed.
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
