import { HttpLayer, type Transport } from '../../../framework/api/http-layer';
import type { WireRequest } from '../../../framework/api/wire-request';

/** What happens to a request that changes data. */
export type Fault =
  | { cut: 'before' | 'after' }
  /** The server, or a proxy in front of it, reports an error and changes nothing. */
  | { status: number }
  /** The server makes the change but reports an error. */
  | { status: number; isDone: true }
  /** The browser loses the connection and repeats the request by itself. */
  | { isRepeated: true };

/** A value that the server has accepted, with its position in the order of all writes. */
export interface Entry {
  id: string;
  field: string;
  value: string;
  isByColleague: boolean;
}

export const SERVER = '/_servers/simulation/rest/v11_20';

/** Connects a form to the sample server, and can make requests fail. Records what the server accepts. */
export class TestNetwork {
  readonly entries: Entry[] = [];
  /** Faults for the next changes, in order. */
  fault?: { in: number; fault: Fault };
  /** Runs once, while the server stores the next file. */
  duringUpload?: () => Promise<unknown>;
  /** There is no connection. */
  isCut = false;
  /** Which responses to hold back. */
  held?: 'all' | 'reads';
  #late: (() => void)[] = [];
  #running = 0;

  get isQuiet(): boolean {
    return this.#running === 0;
  }

  release(): void {
    this.held = undefined;
    for (const deliver of this.#late.splice(0)) deliver();
  }

  readonly #send: Transport = (request, onEnd) => {
    const response = { readyState: 4, status: 0, statusText: '', responseText: '' };
    let hasEnded = false;
    const end = (how: Parameters<typeof onEnd>[0]) => {
      if (hasEnded) return;
      hasEnded = true;
      onEnd(how);
    };
    this.#running += 1;
    this.#exchange(request).then((answer) => {
      this.#running -= 1;
      const deliver = () => {
        Object.assign(response, answer);
        end(answer ? 'load' : 'error');
      };
      const isLate = this.held === 'all' || (this.held === 'reads' && request.method === 'GET');
      if (isLate) this.#late.push(deliver);
      else deliver();
    });
    return Object.assign(response, {
      getResponseHeader: () => 'application/json',
      getAllResponseHeaders: () => '',
      abort: () => end('abort'),
    });
  };

  readonly http = new HttpLayer(this.#send);

  /** Returns the response, or nothing when the connection is cut. */
  async #exchange(request: WireRequest): Promise<{ status: number; responseText: string } | undefined> {
    if (this.isCut) return undefined;
    const fault = request.method === 'GET' ? undefined : this.#takeFault();
    const refusal = fault && 'status' in fault && { status: fault.status, responseText: REFUSAL };
    if (refusal && !('isDone' in fault)) return refusal;
    if (fault && 'cut' in fault && fault.cut === 'before') return undefined;
    if (request.url.includes('/file/')) await this.#takeInterruption()?.();
    const answer = await this.#carryOut(request, false);
    if (fault && 'cut' in fault) return undefined;
    return fault && 'isRepeated' in fault ? this.#carryOut(request, false) : refusal || answer;
  }

  #takeInterruption(): TestNetwork['duringUpload'] {
    const { duringUpload } = this;
    this.duringUpload = undefined;
    return duringUpload;
  }

  #takeFault(): Fault | undefined {
    const { fault } = this;
    if (fault?.in) fault.in -= 1;
    else this.fault = undefined;
    return fault && !this.fault ? fault.fault : undefined;
  }

  async #carryOut({ method, url, headers, body }: WireRequest, isByColleague: boolean) {
    const answer = await fetch(url, { method, headers, body });
    const responseText = await answer.text();
    const [, id = '', file] = url.split(/\/Contacts\/?([\w-]*)(?:\/file\/)?/);
    if (answer.ok && url.includes('/Contacts') && id !== 'duplicateCheck') {
      const values = readValues(body, file?.split('?')[0]);
      const recordId = id || String(JSON.parse(responseText).id);
      for (const [field, value] of Object.entries(values)) {
        this.entries.push({ id: recordId, field, value: String(value ?? ''), isByColleague });
      }
    }
    return { status: answer.status, responseText };
  }

  /** A colleague changes something at a desk, with a good connection. */
  async act(token: string, method: string, path: string, values?: object): Promise<Record<string, unknown>> {
    const body = values && JSON.stringify(values);
    const headers = { 'OAuth-Token': token };
    const request = { method, url: `${SERVER}/${path}`, headers, body, timeout: 0 };
    return JSON.parse((await this.#carryOut(request, true)).responseText);
  }
}

const REFUSAL = JSON.stringify({ error: 'on_purpose', error_message: 'Refused on purpose' });

/** The texts in a request. For a file, its name. */
function readValues(body: WireRequest['body'], file = ''): Record<string, unknown> {
  if (typeof body === 'string') return JSON.parse(body);
  if (!file) return {};
  const content = body instanceof FormData ? body.get(file) : undefined;
  return { [file]: content instanceof File ? content.name : '' };
}
