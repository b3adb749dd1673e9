import { HttpLayer, type Transport } from './http-layer';

/** What happens to a write: it never arrives, is refused, or is carried out but its answer is lost or damaged. */
export type Fault = 'cut off' | 'refused' | 'answer lost' | 'answer spoilt';

const STATUS: Record<Fault, number> = { 'cut off': 0, refused: 500, 'answer lost': 0, 'answer spoilt': 200 };

/** Connects a test with a running sample server, and makes chosen write requests fail. */
export class FaultyNetwork {
  /** Every write request so far, as "POST Accounts". */
  readonly writes: string[] = [];
  /** The content of the last one. Those that let the server calculate for a button write nothing. */
  lastBody?: unknown;
  /** How many of them have failed. */
  failures = 0;
  #fault?: { fault: Fault; place?: number };

  /** Makes the next write fail, or a later one. */
  failWrite(fault: Fault, later = 0): void {
    this.#fault = { fault, place: this.writes.length + later };
  }

  /** Makes every write fail the first time. */
  failEachOnce(fault: Fault): void {
    this.#fault = { fault };
  }

  readonly #send: Transport = ({ method, url, headers, body }, onEnd) => {
    const response = { readyState: 4, status: 0, statusText: '', responseText: '' };
    let type: string | null = null;
    const fault = method === 'GET' ? undefined : this.#meet(`${method} ${url.split(/\/v\d+_\d+\/|\?/)[1]}`);
    const isWrite = method !== 'GET' && !url.includes('/actionButton/');
    if (isWrite && typeof body === 'string') this.lastBody = JSON.parse(body);
    const fail = (status: number) => {
      response.status = status;
      onEnd(status ? 'load' : 'error');
    };
    const pass = async () => {
      const isStopped = fault === 'cut off' || fault === 'refused';
      const answer = await (isStopped ? new Response() : fetch(url, { method, headers, body }));
      const responseText = await answer.text();
      if (fault) {
        fail(STATUS[fault]);
        return;
      }
      type = answer.headers.get('content-type');
      Object.assign(response, { status: answer.status, responseText });
      onEnd('load');
    };
    pass();
    return Object.assign(response, {
      getResponseHeader: () => type,
      getAllResponseHeaders: () => '',
      abort() {},
    });
  };

  #meet(line: string): Fault | undefined {
    const isNew = !this.writes.includes(line);
    this.writes.push(line);
    const { fault, place } = this.#fault ?? {};
    const isDue = place === undefined ? isNew : place === this.writes.length - 1;
    if (!fault || !isDue) return undefined;
    this.failures += 1;
    return fault;
  }

  readonly http = new HttpLayer(this.#send);
}
