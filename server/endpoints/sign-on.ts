import type { Crm } from '../crm/crm.ts';
import { ContentAnswer } from '../http/answer.ts';
import type { ApiRequest } from '../http/api-request.ts';
import { drawPage, drawSignInPage } from '../http/sign-in-page.ts';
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
    return answerPage(drawPage('Signed in', handOver({ access_token, refresh_token, download_token })));
  }
  return answerPage(drawSignInPage('Sign in', Boolean(form)));
}

/** A page that runs in a browser gets the tokens as a message, from the window that it has opened. */
function handOver(tokens: Record<string, string>): string {
  return `<script>
if (opener) opener.postMessage('${JSON.stringify(tokens)}', location.origin);
else location.replace('sign-on/done#${new URLSearchParams(tokens)}');
</script>`;
}

export function showSignedOn(): ContentAnswer {
  return answerPage(drawPage('Signed in', '<p>You can go back to the app.</p>'));
}

export function showSignedOff(): ContentAnswer {
  return answerPage(drawPage('Signed out', '<p>Goodbye.</p>'));
}

function answerPage(page: string): ContentAnswer {
  return new ContentAnswer(page, { 'content-type': 'text/html; charset=utf-8' });
}
