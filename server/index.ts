import type { IncomingMessage, ServerResponse } from 'node:http';
import { setTimeout as sleep } from 'node:timers/promises';
import { addField, changeField, removeField, removeModule } from './control/company-changes.ts';
import { CrashLog } from './control/crash-log.ts';
import { Faults, readFault } from './control/faults.ts';
import { RequestLog } from './control/request-log.ts';
import { Crm } from './crm/crm.ts';
import type { CrmUser } from './crm/users.ts';
import { dispatch } from './dispatch.ts';
import { ForcedAnswer, sendAnswer, sendError, sendJson, sendPage } from './http/answer.ts';
import { ApiError } from './http/api-error.ts';
import { type ApiRequest, bodyMembers, isObject, readBody, readHead, readText } from './http/api-request.ts';
import type { Accounts } from './identity/identity-service.ts';
import { answerMaps } from './maps/index.ts';
import { MetadataSource } from './metadata/metadata-source.ts';
import type { SampleData, SampleOptions } from './module-definition.ts';

export type { Fault } from './control/faults.ts';
export { type ListeningServer, listen } from './listen.ts';

export interface SampleServerOptions extends SampleOptions {
  /** Replaces the built-in records. */
  data?: SampleData;
  /** The key for the map service. Without it, clients don't show maps. */
  mapsKey?: string;
  /** Where users sign in: by name and password in the app, on a page of the server, or at an identity service. */
  signIn?: 'password' | 'page' | 'identity';
  /** The version that the server reports. Clients choose their REST version by it. */
  serverVersion?: string;
  /** Turns forecasts off. */
  withoutForecasts?: boolean;
  /** Whether clients may store records on their devices. */
  offline?: boolean;
  /** The edition that the server reports. */
  edition?: string;
  /** Seconds until an access token expires. */
  accessTokenLife?: number;
  /** Seconds until a refresh token expires and the user has to sign in again. */
  refreshTokenLife?: number;
}

/** A part of a bulk request can be delayed or refused. Its connection can't be cut, because all parts share it. */
async function meetInBulk(faults: Faults, { method, path }: ApiRequest): Promise<void> {
  const { delay, status, body } = faults.meet(method, path) ?? {};
  if (delay) await sleep(delay);
  if (status) throw new ForcedAnswer(status, isObject(body) ? body : {});
}

export interface SampleServer {
  /**
   * Answers `/rest/*`, `/_sample/*` and the other services. Passes other requests to `next`, or answers "not found".
   */
  handle(request: IncomingMessage, response: ServerResponse, next?: () => void): void;
}

const HOUR = 60 * 60;

const IDENTITY = '/_identity';

type Handler = (request: IncomingMessage, response: ServerResponse) => void;

async function startIdentityService(crm: Crm, issuer: string, tokenLife: number): Promise<Handler> {
  const { createIdentityService } = await import('./identity/identity-service.ts');
  const accounts: Accounts = {
    identify: (name, password) => crm.users.identify(name, password)?.id,
    accept: (token, userId, seconds) => crm.sessions.accept(token, userId, seconds),
  };
  return createIdentityService(issuer, accounts, tokenLife);
}

/** Creates a CRM server with sample data in memory. To let it listen on a port, call `listen`. */
export function createSampleServer(options: SampleServerOptions = {}): SampleServer {
  const { serverVersion = '13.1.0', edition = 'GOLB', withoutForecasts = false, offline, ...rest } = options;
  const { accessTokenLife = HOUR, refreshTokenLife = 14 * 24 * HOUR } = options;
  const crm = new Crm({ ...rest, accessTokenLife, refreshTokenLife });
  const metadata = new MetadataSource({ serverVersion, edition, withoutForecasts, offline });
  const faults = new Faults();
  const log = new RequestLog();
  const crashes = new CrashLog();

  async function answerApi(message: IncomingMessage, response: ServerResponse): Promise<void> {
    const request = readHead(message);
    const fault = faults.meet(request.method, request.path);
    if (fault?.delay) await sleep(fault.delay);
    if (fault?.silent || fault?.drop === 'before') {
      log.add(request);
      if (fault.drop) message.socket.destroy();
      return;
    }
    request.body = await readBody(message);
    log.add(request);
    if (fault?.status) {
      if (typeof fault.body === 'string') sendPage(response, fault.status, fault.body);
      else sendJson(response, fault.status, fault.body);
      return;
    }
    try {
      const answer = await dispatch(crm, metadata, request, (part) => meetInBulk(faults, part));
      if (!fault?.drop) sendAnswer(response, answer, fault?.pause);
    } finally {
      // An error answer can get lost on the way, too.
      if (fault?.drop) message.socket.destroy();
    }
  }

  /** Replaces the rights of a user: `{ user: 'user-sally', acl: { Accounts: { edit: 'no' } } }`. */
  function changeRights({ user: id, acl }: Record<string, unknown>): void {
    const user = crm.users.find(String(id));
    if (!user || !isObject(acl))
      throw new ApiError('invalid_parameter', 'There is no such user, or no rights');
    user.acl = acl as CrmUser['acl'];
  }

  /** Lets tests and developers control the server. */
  async function answerControl(message: IncomingMessage, response: ServerResponse): Promise<void> {
    const { method, path } = readHead(message);
    const action = `${method} ${path.replace('/_sample/', '')}`;
    if (action === 'GET requests') {
      sendJson(response, 200, log.list());
      return;
    }
    if (action === 'GET outbox') {
      sendJson(response, 200, crm.outbox);
      return;
    }
    if (action === 'GET crashes') {
      sendJson(response, 200, crashes.list());
      return;
    }
    if (action === 'POST api/1/envelope/') crashes.add(await readText(message));
    else if (action === 'POST faults') faults.add(readFault(await readBody(message)));
    else if (action === 'DELETE faults') faults.clear();
    else if (action === 'POST fields') addField({ crm, metadata }, await readBody(message));
    else if (action === 'PUT fields') changeField({ crm, metadata }, await readBody(message));
    else if (action === 'DELETE fields') removeField({ crm, metadata }, await readBody(message));
    else if (action === 'DELETE modules') removeModule({ crm, metadata }, await readBody(message));
    else if (action === 'POST rights') changeRights(bodyMembers(await readBody(message)));
    else if (action === 'POST config') metadata.changeConfig(bodyMembers(await readBody(message)));
    else if (action === 'POST reset') {
      crm.reset();
      metadata.reset();
      faults.clear();
      log.clear();
      crashes.clear();
    } else throw new ApiError('not_found', 'The sample server has no such control');
    sendJson(response, 200, { success: true });
  }

  async function answerMapService({ url = '' }: IncomingMessage, response: ServerResponse): Promise<void> {
    sendAnswer(response, answerMaps(crm, url));
  }

  let identityService: Promise<Handler> | undefined;

  /** The service needs its own address, which it learns from the first request. */
  async function answerIdentity(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const issuer = `http://${request.headers.host}${IDENTITY}`;
    identityService ??= startIdentityService(crm, issuer, accessTokenLife);
    const answer = await identityService;
    Object.assign(request, { originalUrl: request.url, url: request.url?.slice(IDENTITY.length) });
    answer(request, response);
  }

  const areas: [
    path: string,
    answer: (request: IncomingMessage, response: ServerResponse) => Promise<void>,
  ][] = [
    ['/rest/', answerApi],
    ['/_sample/', answerControl],
    ['/_maps/', answerMapService],
  ];
  if (crm.signIn === 'identity') areas.push([`${IDENTITY}/`, answerIdentity]);

  return {
    handle(request, response, next) {
      const [, answer] = areas.find(([path]) => request.url?.startsWith(path)) ?? [];
      if (answer) {
        answer(request, response).catch((error) => {
          // Don't answer if the client has closed the connection, or if part of an answer was already sent.
          if (response.headersSent) response.destroy();
          else if (!response.destroyed) sendError(response, error);
        });
      } else if (next) next();
      else sendError(response, new ApiError('not_found', 'There is no such address'));
    },
  };
}
