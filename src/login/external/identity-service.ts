import { isString } from 'lodash-es';
import { showErrorAlert } from '../../app/errors/error-alerts';
import { logError, logProd } from '../../app/logger';
import { writeSettings } from '../../app/stores/general-settings';
import type { IdentityService } from '../../framework/api/session-client';
import { encodeQuery } from '../../framework/api/urls';
import { app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';
import { generateUUID } from '../../framework/utils/uuid';
import { isSecureAnswer } from '../rest-endpoint';
import type { ServerCheck } from '../server-check';
import { enterWith } from './enter';
import { clearStorage, showPage } from './in-app-browser';
import { createProof, type Proof } from './proof';

/** A sign-in in progress, as described by the server and its identity service. */
interface SignIn {
  /** The address of the server that uses the identity service. */
  siteUrl: string;
  /** The server has answered over HTTPS, possibly after a redirection. */
  useHttps: boolean;
  service: Required<IdentityService>;
  /** The page where the user signs in. */
  url: string;
  /** Identifies the response to this sign-in. */
  state: string;
  proof?: Proof;
}

const SERVER_CHANGED = 'The server has changed in the meantime';
const NOT_SIGNED_IN: ServerCheck = { problems: ['NOT_SIGNED_IN'] };
/** Milliseconds until the sync covers the screen. */
const HANDOVER_TIME = 600;

/**
 * Opens the identity service of the server on the login screen, so that the user can sign in. Returns nothing if the
 * server doesn't have one. The tokens may arrive after this has resolved.
 */
export async function signInAtIdentityService(): Promise<ServerCheck | undefined> {
  logProd('Checking whether the server supports IDM login.');
  const signIn = await prepareSignIn().catch((error) => {
    logProd(`The server does not support IDM login. Trying regular login. Error: ${error}`);
  });
  if (!signIn) return undefined;

  const page = signIn.url.replace(/\?.*/, '');
  logProd(`The server supports IDM login. Navigating to the IDM auth url: ${page}`);
  try {
    const code = await askForCode(signIn);
    if (!code) {
      showGivenUp();
      return NOT_SIGNED_IN;
    }
    // A link may have changed the server while the page was open. The new server must not get the tokens.
    if (app.loginManager.getTempSetting().siteUrl !== signIn.siteUrl) throw new Error(SERVER_CHANGED);
    app.loginManager.setTempSetting({ isIdm: true, useHttps: signIn.useHttps });
    app.loginManager.applyLoginSettings(app.loginManager.getTempSetting());
    exchange(code, signIn);
    return { problems: [] };
  } catch (error) {
    logError(`Getting IDM auth code failed. Error ${error}`);
    showNoTokens();
    return NOT_SIGNED_IN;
  }
}

async function prepareSignIn(): Promise<SignIn> {
  const { siteUrl } = app.config;
  const { config, useHttps } = await readServerConfig();
  const { tenant, stsUrl } = config;
  if (!isString(stsUrl) || !stsUrl) throw new Error("The server doesn't support IDM login");
  if (!isString(tenant)) throw new Error('Tenant string is not found in public metadata');
  const [, tenantName] = tenant.split(':');
  if (!tenantName) throw new Error(`Invalid tenant string. Expected "vtq:name:...", got "${tenant}"`);

  const { idm } = app.config.loginSettings;
  const description = membersOf(
    await app.api.http.request({
      url: stsUrl + idm.stsKnownConfigUrlSuffix,
      headers: {},
      dataType: 'json',
      timeout: app.api.timeout,
    }),
  );
  const { authorization_endpoint, token_endpoint, code_challenge_methods_supported } = description;
  if (!isString(authorization_endpoint) || !isString(token_endpoint)) {
    throw new Error('Unable to get IDM auth and token endpoints.');
  }
  const state = generateUUID();
  const clientId = idm.clientId.replace('{tenantVtq}', tenantName);
  const proof = await createProof(code_challenge_methods_supported);
  const query = encodeQuery({
    state,
    tenant_id: tenant,
    tenant_hint: tenant,
    client_type: idm.clientType,
    client_id: clientId,
    client_secret: idm.clientSecret,
    response_type: idm.responseType,
    approval_prompt: idm.approvalPrompt,
    redirect_uri: idm.redirectUri,
    scope: idm.scope.join(' '),
    ...proof?.challenge,
  });
  const service = { token_endpoint, clientId };
  return { siteUrl, useHttps, service, url: `${authorization_endpoint}?${query}`, state, proof };
}

/** Loads the server's public settings for signing in. */
function readServerConfig(): Promise<{ config: Record<string, unknown>; useHttps: boolean }> {
  return new Promise((resolve, reject) => {
    const request = app.api.getMetadata({
      types: ['config'],
      public: true,
      callbacks: {
        success: (answer) =>
          resolve({
            config: membersOf(membersOf(answer).config),
            useHttps: isSecureAnswer(request.xhr?.responseURL ?? ''),
          }),
        error: reject,
      },
    });
  });
}

/** Shows the page of the identity service. Returns nothing if the user closes the page or refuses. */
async function askForCode({ url, state }: SignIn): Promise<string | undefined> {
  const { redirectUri } = app.config.loginSettings.idm;
  const address = await showPage(url, { idmLogin: true, idmAuthRedirectUri: redirectUri, state });
  if (!address) return undefined;
  const [place] = address.split(/[?#]/);
  const answer = new URL(address).searchParams;
  if (place !== redirectUri || answer.get('state') !== state) {
    throw new Error('The answer belongs to another sign-in');
  }
  const failure = answer.get('error');
  if (failure === 'access_denied') return undefined;
  const code = answer.get('code');
  if (!code) throw new Error(`The identity service answers "${failure}"`);
  return code;
}

/** Exchanges the code for tokens and signs in with them. */
async function exchange(code: string, { service, proof }: SignIn): Promise<void> {
  const { siteUrl, loginSettings } = app.config;
  const { redirectUri, clientSecret } = loginSettings.idm;
  const hide = () => app.overlayManager.hide('idm_login');
  app.overlayManager.show('idm_login', {
    templateOptions: { spinner: true, tint: true, message: 'LBL_MOBILE_WAIT' },
  });
  logProd('Exchanging IDM auth code for access & refresh tokens.');
  try {
    const tokens = await app.api.http.request({
      type: 'POST',
      url: service.token_endpoint,
      headers: { Accept: 'application/json' },
      contentType: 'application/x-www-form-urlencoded',
      dataType: 'json',
      timeout: app.api.timeout,
      data: encodeQuery({
        grant_type: 'authorization_code',
        code,
        redirect_uri: redirectUri,
        client_id: service.clientId,
        client_secret: clientSecret,
        code_verifier: proof?.verifier,
      }),
    });
    if (app.config.siteUrl !== siteUrl) throw new Error(SERVER_CHANGED);
    writeSettings({ 'loginManager:idmConfig': service });
    if (!(await enterWith(tokens))) throw new Error('The answer holds no access token');
    setTimeout(hide, HANDOVER_TIME);
  } catch (error) {
    hide();
    logError(`Failed to exchange IDM code to access tokens. Error: ${error}`);
    showNoTokens();
  }
}

function showNoTokens(): void {
  showErrorAlert('idm_get_token_error', 'ERR_MOBILE_NO_TOKENS');
}

function showGivenUp(): void {
  showErrorAlert('idm_aborted', 'LBL_LOGIN_PERMISSION_ABORTED', undefined, { level: 'warning' });
  // The user may want to use another account on the next attempt.
  clearStorage(true);
}
