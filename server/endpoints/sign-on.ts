import type { Crm } from '../crm/crm.ts';
import { ContentAnswer } from '../http/answer.ts';
import type { ApiRequest } from '../http/api-request.ts';
import { drawPage, drawSignInPage } from '../http/sign-in-page.ts';
import type { OpenCall } from './call.ts';

/** The error for a client that isn't signed in, if the server has its own sign-in page. */
export function describeSignOn(crm: Crm, { headers }: ApiRequest): Record<string, string> {
  return crm.signIn === 'page' ? { url: `${baseOf(headers.host)}/sign-on`, platform: 'mobile' } : {};
}

/** The address at which a client also has to sign out. */
export function describeSignOff(crm: Crm, { headers }: ApiRequest): Record<string, string> {
  return crm.signIn === 'page' ? { url: `${baseOf(headers.host)}/sign-on/off` } : {};
}

function baseOf(host: unknown): string {
  return `http://${host}/rest/v10`;
}

/** The server's own sign-in page. It ends at an address with the tokens behind "#", which the in-app browser reads. */
export function showSignOnPage({ crm, request }: OpenCall): ContentAnswer {
  const form = request.body instanceof FormData ? request.body : undefined;
  const user = form && crm.users.identify(form.get('name'), form.get('password'));
  if (user) {
    const { access_token, refresh_token, download_token } = crm.sessions.open(user.id);
    return answerPage(drawPage('Signed in', handOver({ access_token, refresh_token, download_token })));
  }
  return answerPage(drawSignInPage('Sign in', Boolean(form)));
}

/** If the app runs in a normal browser, the sign-in window sends the tokens to it as a message. */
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
