import type { IncomingMessage, ServerResponse } from 'node:http';
import Provider, { type Configuration } from 'oidc-provider';
import { loginSettings } from '../../src/app/config/login.ts';
import { readBody } from '../http/api-request.ts';
import { drawSignInPage } from '../http/sign-in-page.ts';
import { TENANT_NAME } from './tenant.ts';

const { clientId, scope, redirectUri } = loginSettings.idm;
/** The rights in the CRM that clients ask for. The other ones are about the user's identity. */
const CRM_SCOPE = scope.at(-1) ?? '';
const RESOURCE = 'urn:sample:crm';

/** The functions of the CRM server that the identity service needs. */
export interface Accounts {
  /** The id of the user with this name and password. */
  identify(name: string, password: string): string | undefined;
  /** Signs a user in with a token that the service has issued. */
  accept(token: string, userId: string, seconds: number): void;
}

type Handler = (request: IncomingMessage, response: ServerResponse) => void;

/**
 * An identity service for the users of the sample server, who sign in with their usual passwords. `tokenLife` is in
 * seconds.
 */
export function createIdentityService(issuer: string, accounts: Accounts, tokenLife: number): Handler {
  const provider = new Provider(issuer, describeService(tokenLife));
  // A public client has no secret to identify it. Instead, the service only sends its answer to this machine.
  provider.Client.prototype.redirectUriAllowed = (uri: string) =>
    ['localhost', '127.0.0.1'].includes(new URL(uri).hostname);
  provider.on('access_token.saved', ({ jti, accountId }) =>
    accounts.accept(jti, String(accountId), tokenLife),
  );

  const answer = provider.callback();
  return (request, response) => {
    const path = request.url ?? '';
    if (!path.startsWith('/sign-in/')) {
      answer(request, response);
      return;
    }
    showSignIn(provider, accounts, request, response).catch((error) => {
      console.error('The identity service failed:', error);
      response
        .writeHead(400, { 'content-type': 'text/plain' })
        .end('This sign-in has expired. Start again in the app.');
    });
  };
}

function describeService(tokenLife: number): Configuration {
  return {
    clients: [
      {
        client_id: clientId.replace('{tenantVtq}', TENANT_NAME),
        token_endpoint_auth_method: 'none',
        grant_types: ['authorization_code', 'refresh_token'],
        redirect_uris: [redirectUri],
      },
    ],
    scopes: ['offline', 'profile', 'email', 'address', 'phone'],
    // The stand-in phone shows these pages in a frame, and has to be able to delete their sign-in cookie.
    cookies: { long: { httpOnly: false, sameSite: 'lax', overwrite: true } },
    pkce: { required: () => false, methods: ['S256'] },
    features: {
      devInteractions: { enabled: false },
      resourceIndicators: {
        enabled: true,
        defaultResource: () => RESOURCE,
        useGrantedResource: () => true,
        getResourceServerInfo: () => ({
          scope: CRM_SCOPE,
          accessTokenFormat: 'opaque',
          accessTokenTTL: tokenLife,
        }),
      },
    },
    interactions: { url: (_context, { uid }) => `${new URL(_context.oidc.issuer).pathname}/sign-in/${uid}` },
    findAccount: (_context, id) => ({ accountId: id, claims: () => ({ sub: id }) }),
    issueRefreshToken: () => true,
    // The app belongs to the company, so users don't have to give it permission.
    loadExistingGrant: async ({ oidc }) => {
      const grant = new oidc.provider.Grant({
        clientId: oidc.client?.clientId,
        accountId: oidc.session?.accountId,
      });
      grant.addOIDCScope('openid offline profile email address phone');
      grant.addResourceScope(RESOURCE, CRM_SCOPE);
      await grant.save();
      return grant;
    },
  };
}

async function showSignIn(
  provider: Provider,
  accounts: Accounts,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  await provider.interactionDetails(request, response);
  const form = await readBody(request);
  if (form instanceof FormData) {
    const accountId = accounts.identify(String(form.get('name')), String(form.get('password')));
    if (accountId) {
      await provider.interactionFinished(request, response, { login: { accountId } });
      return;
    }
  }
  response.writeHead(200, { 'content-type': 'text/html; charset=utf-8', 'cache-control': 'no-store' });
  response.end(drawSignInPage('Company sign-in', form instanceof FormData));
}
