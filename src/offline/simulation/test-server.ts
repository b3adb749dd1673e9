import { isPlainObject, omit, pick } from 'lodash-es';
import { vi } from 'vitest';
import { Crm } from '../../../server/crm/crm';
import type { SampleUser } from '../../../server/data/users';
import { dispatch } from '../../../server/dispatch';
import { describeError } from '../../../server/http/answer';
import type { ApiRequest } from '../../../server/http/api-request';
import { parseQuery } from '../../../server/http/query-string';
import { MetadataSource } from '../../../server/metadata/metadata-source';
import type { Transport } from '../../framework/api/http-layer';
import type { WireRequest } from '../../framework/api/wire-request';
import type { Attributes } from '../../framework/records/model';
import { membersOf } from '../../framework/utils/members';

/** What happens to a request on its way. A `page` is an answer that isn't from the CRM. */
export type Fault = { cut: 'before' | 'after' } | { status: number } | { page: number };

/** A request that the server has carried out, as it was received. */
export interface CarriedOut {
  method: string;
  /** The part after the version: `Accounts/a1`. */
  path: string;
  query: ApiRequest['query'];
  body: Attributes;
  /** The former values of the fields in the body, if a phone has changed the record itself. */
  replaced: Attributes;
  isByColleague: boolean;
  /** The phone that has sent it. */
  phone?: object;
}

const DAY = 86_400;
const EMPTY = { records: { Accounts: [] }, links: {} };

interface DealVersion {
  id: string;
  date: number;
  /** The line items by their id: what they are worth, and when they were changed. */
  items: Record<string, { worth: number; date: number }>;
  /** Who has made it. */
  isByColleague: boolean;
}

/** Creating the metadata is slow, so all servers share it. */
const metadata = new MetadataSource({ serverVersion: '13.1.0', edition: 'GOLB', offline: true });
const firstHash = metadata.hash;

/** The sample server, behind a network that can fail on demand. */
export class TestServer {
  readonly crm = new Crm({ accessTokenLife: DAY, refreshTokenLife: DAY, data: EMPTY });
  readonly metadata = metadata;
  readonly done: CarriedOut[] = [];
  /** All versions of deals that clients can have read. */
  readonly #versions: DealVersion[] = [];
  isReachable = true;
  /** How far the server's clock is ahead of the phone's, in milliseconds. */
  lead = 0;
  /** Requests that phones have sent so far. */
  requests = 0;
  /** If set, the server refuses requests that are made for other metadata. */
  metadataHash?: string;
  /** The fault that the n-th next request meets. */
  fault?: { in: number; fault?: Fault; onMeet?: () => void };
  /** A proxy answers all requests about this record with a page of its own. */
  blockedId?: string;
  /** The server refuses everything, for example because its licence has ended. */
  isClosed = false;
  /** Older servers don't know this header, and let everybody overwrite newer versions. */
  ignoresVersions = false;
  /** The modules in which the user has lost a right for some time. */
  readonly restricted = new Set<string>();
  /** A field that no answer contains. */
  missingField?: string;
  /** While true, answers are held back. */
  isHolding = false;
  #held: (() => void)[] = [];
  /** What the user may do normally. */
  #rights?: SampleUser['acl'];

  constructor() {
    if (metadata.hash !== firstHash) metadata.reset();
  }

  /** Sends the held answers, in reverse order if wanted. */
  release({ isReversed = false } = {}): void {
    this.isHolding = false;
    const held = isReversed ? this.#held.reverse() : this.#held;
    this.#held = [];
    for (const deliver of held) deliver();
  }

  /** Takes some rights away from the user. Without arguments, returns all. */
  setRights(rights: SampleUser['acl'] = {}): void {
    for (const module of Object.keys(rights)) this.restricted.add(module);
    const user = this.crm.users.find('user-sally');
    this.#rights ??= user?.acl;
    if (user) user.acl = { ...this.#rights, ...rights };
  }

  /** The connection of one phone. `isAlive` tells whether the phone still waits for answers. */
  connect(isAlive: () => boolean, phone: object): Transport {
    return (request, onEnd) => {
      const response = { readyState: 4, status: 0, statusText: '', responseText: '' };
      let type = 'application/json';
      let hasEnded = false;
      const end = (how: Parameters<typeof onEnd>[0]) => {
        if (hasEnded || !isAlive()) return;
        hasEnded = true;
        onEnd(how);
      };
      const deliver = (status: number, responseText: string) => {
        const arrive = () => {
          if (!this.isReachable) {
            end('error');
            return;
          }
          Object.assign(response, { status, responseText });
          end('load');
        };
        if (this.isHolding) this.#held.push(arrive);
        else arrive();
      };
      queueMicrotask(async () => {
        const fault = this.#takeFault(request.url);
        if (!this.isReachable || isCut(fault, 'before')) end('error');
        else if (this.isClosed) deliver(403, '{"error":"license_expired"}');
        else if (fault && 'status' in fault) deliver(fault.status, '{"error":"on_purpose"}');
        else if (fault && 'page' in fault) {
          type = 'text/html';
          deliver(fault.page, '<h1>Welcome</h1>');
        } else {
          const sent = toApiRequest(request);
          const { 'x-metadata-hash': hash } = sent.headers;
          if (this.metadataHash && hash && hash !== this.metadataHash) {
            deliver(412, '{"error":"metadata_out_of_date"}');
            return;
          }
          if (this.ignoresVersions) delete sent.headers['x-timestamp'];
          const { status, body } = await this.#answer(sent, phone);
          const answer = isPlainObject(body) ? omit(membersOf(body), this.missingField ?? '') : body;
          if (isCut(fault, 'after')) end('error');
          else deliver(status, JSON.stringify(answer ?? null));
        }
      });
      return Object.assign(response, {
        getResponseHeader: () => type,
        getAllResponseHeaders: () => '',
        abort: () => end('abort'),
      });
    };
  }

  /** The version of a deal that has this date, and all later ones. */
  listVersions(id: string, date = ''): DealVersion[] {
    return this.#versions.filter((version) => version.id === id && !(version.date < Date.parse(date)));
  }

  #noteVersions(isByColleague: boolean): void {
    const { records } = this.crm;
    for (const { id, date_modified } of records.all('Opportunities')) {
      const date = Date.parse(date_modified);
      if (this.#versions.some((version) => version.id === id && version.date === date)) continue;
      const items = [...records.all('RevenueLineItems')].filter((item) => item.opportunity_id === id);
      const describe = ({ likely_case, date_modified: changed }: Attributes) => ({
        worth: Number(likely_case),
        date: Date.parse(String(changed)),
      });
      const described = Object.fromEntries(items.map((item) => [item.id, describe(item)]));
      this.#versions.push({ id, date, items: described, isByColleague });
    }
  }

  /** A colleague sends a request from a desk with a good connection. */
  async act(
    line: string,
    body: Attributes | FormData = {},
    query: ApiRequest['query'] = {},
  ): Promise<Attributes | undefined> {
    const [method = '', path = ''] = line.split(' ');
    const token = this.#colleagueToken;
    const request = { method, path: `/rest/v11_20/${path}`, query, headers: { 'oauth-token': token }, body };
    const answer = await this.#answer(request);
    return answer.status === 200 ? membersOf(answer.body) : undefined;
  }

  readonly #colleagueToken = this.crm.sessions.open('user-max').access_token;

  #atOwnTime<Result>(work: () => Result): Result {
    const phoneTime = Date.now();
    vi.setSystemTime(phoneTime + this.lead);
    try {
      return work();
    } finally {
      vi.setSystemTime(phoneTime);
    }
  }

  #takeFault(url: string): Fault | undefined {
    const { fault, blockedId } = this;
    this.requests += 1;
    if (blockedId && url.includes(blockedId)) return { page: 403 };
    if (!fault) return undefined;
    if (fault.in > 0) {
      fault.in -= 1;
      return undefined;
    }
    this.fault = undefined;
    fault.onMeet?.();
    return fault.fault;
  }

  async #answer(request: ApiRequest, phone?: object): Promise<{ status: number; body: unknown }> {
    const [, path = ''] = request.path.split(/^\/rest\/v\w+\//);
    const [module = '', id = '', ...rest] = path.split('/');
    const former = phone && !rest.length ? this.crm.records.find(module, id) : undefined;
    const replaced = { ...pick(former, Object.keys(membersOf(request.body))) };
    try {
      const answer = this.#atOwnTime(() => dispatch(this.crm, this.metadata, request));
      // Copy the answer, because the endpoint's objects may change later.
      const body = structuredClone(await answer);
      const { method, query } = request;
      const isByColleague = !phone;
      this.#noteVersions(isByColleague);
      this.done.push({ method, path, query, body: membersOf(request.body), replaced, isByColleague, phone });
      return { status: 200, body };
    } catch (error) {
      return describeError(error);
    }
  }
}

function isCut(fault: Fault | undefined, when: 'before' | 'after'): boolean {
  return fault !== undefined && 'cut' in fault && fault.cut === when;
}

function toApiRequest({ method, url, headers, body }: WireRequest): ApiRequest {
  const [path = '', query = ''] = url.split('?');
  return {
    method,
    path,
    query: parseQuery(query),
    headers: Object.fromEntries(Object.entries(headers).map(([name, value]) => [name.toLowerCase(), value])),
    body: typeof body === 'string' ? JSON.parse(body) : body,
  };
}
