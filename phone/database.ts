/*
 * Passes database calls from the page to a worker and matches the answers to them. Each request
 * carries a number, under which its promise waits in a map until a message with the same number
 * settles it. If the worker reports an error, the waiting calls and all later ones fail with one
 * stored reason.
 */
import type { SqlError } from '../src/plugins/sql-database.ts';
import { ask } from './dialogs.ts';
import type { Answers } from './stand-in-phone.ts';

export interface DatabaseRequest {
  id: number;
  action: 'open' | 'transaction';
  args: unknown[];
}

export type DatabaseAnswer = { id: number } & ({ result: unknown } | { error: SqlError });

interface Waiting {
  /**
   * The type never lets calls with different result types share one map.
   */
  resolve: (result: never) => void;
  reject: (error: unknown) => void;
}

/** The phone's database: real SQL in a worker, in files that survive a reload. It can't be encrypted. */
export function database(startWorker = startDatabaseWorker): Answers['Database'] {
  const waiting = new Map<number, Waiting>();
  const worker = startWorker();
  let lastId = 0;
  let failure: SqlError | undefined;

  worker.onmessage = ({ data }: MessageEvent<DatabaseAnswer>) => {
    const call = waiting.get(data.id);
    waiting.delete(data.id);
    if ('error' in data) call?.reject(data.error);
    else call?.resolve(data.result as never);
  };
  // Nothing here clears the failure, so a new worker takes another call of database().
  worker.onerror = () => {
    failure = { code: 0, message: "The database can't be started" };
    for (const call of waiting.values()) call.reject(failure);
    waiting.clear();
  };

  function askWorker<Result>(action: DatabaseRequest['action'], ...args: unknown[]): Promise<Result> {
    if (failure) return Promise.reject(failure);
    const request: DatabaseRequest = { id: ++lastId, action, args };
    // The answer comes as a later event, so the call is in the map before it.
    worker.postMessage(request);
    return new Promise((resolve, reject) => waiting.set(request.id, { resolve, reject }));
  }

  return {
    async open({ name }) {
      // False means that the worker keeps the database in memory only.
      const isLasting = await askWorker<boolean>('open', name);
      if (!isLasting) tellOfMemory();
      return { canEncrypt: false };
    },
    transaction: (name, statements) => askWorker('transaction', name, statements),
  };
}

export function startDatabaseWorker(): Worker {
  return new Worker(new URL('./database-worker.ts', import.meta.url), { type: 'module' });
}

/** Tells the user once per tab that the data is lost after a reload. */
function tellOfMemory(): void {
  const key = 'phone:memory';
  if (sessionStorage.getItem(key)) return;
  sessionStorage.setItem(key, 'told');
  ask({
    title: 'Nothing is stored',
    message:
      'The browser keeps no database for this page. You can try everything, but what the app stores on the phone is gone after a reload.',
    buttonLabels: ['OK'],
  });
}
