import type { Crm } from '../crm/crm.ts';
import { ContentAnswer } from '../http/answer.ts';
import type { ApiRequest } from '../http/api-request.ts';
import type { OpenCall } from './call.ts';

/** What a client that is not signed in is told when the server has a page of its own for that. */
export function describeSignOn(crm: Crm, { headers }: ApiRequest): Record<string, string> {
  return crm.signIn === 'page' ? { url: `${baseOf(headers.host)}/sign-on`, platform: 'mobile' } : {};
}

/** Where a client signs out there as well. */
export function describeSignOff(crm: Crm, { headers }: ApiRequest): Record<string, string> {
  return crm.signIn === 'page' ? { url: `${baseOf(headers.host)}/sign-on/off` } : {};
}

function baseOf(host: unknown): string {
  return `http://${host}/rest/v10`;
}

/**
 * The server's own page for signing in. It ends at an address that carries the tokens behind "#", where the browser of
 * the app waits for them.
 */
export function showSignOnPage({ crm, request }: OpenCall): ContentAnswer {
  const form = request.body instanceof FormData ? request.body : undefined;
  const user = form && crm.users.identify(form.get('name'), form.get('password'));
  if (user) {
    const { access_token, refresh_token, download_token } = crm.sessions.open(user.id);
    const tokens = new URLSearchParams({ access_token, refresh_token, download_token });
    return showPage('Signed in', `<script>location.replace('sign-on/done#${tokens}')</script>`);
  }
  const message = form ? '<p>The name or the password is wrong.</p>' : '';
  return showPage(
    'Sign in',
    `${message}<form method="post" enctype="multipart/form-data">
<p><label>Name<br><input name="name" autofocus></label>
<p><label>Password<br><input name="password" type="password"></label><p><button>Sign in</button></form>`,
  );
}

export function showSignedOn(): ContentAnswer {
  return showPage('Signed in', '<p>You can go back to the app.</p>');
}

export function showSignedOff(): ContentAnswer {
  return showPage('Signed out', '<p>Goodbye.</p>');
}

function showPage(title: string, content: string): ContentAnswer {
  const page = `<!doctype html><meta name="viewport" content="width=device-width"><title>${title}</title>
<body style="font: 18px sans-serif; margin: 2rem"><h1>${title}</h1>${content}`;
  return new ContentAnswer(page, { 'content-type': 'text/html; charset=utf-8' });
}
