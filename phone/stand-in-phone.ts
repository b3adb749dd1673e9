import type { NativeBridge } from '../src/plugins/native-bridge.ts';
import type { NativeCalls, NativeListeners } from '../src/plugins/native-calls.ts';

/** The phone's functions, as in the table of native calls. They may be asynchronous. */
export type Answers = {
  [Service in keyof NativeCalls]?: {
    [Action in keyof NativeCalls[Service]]?: NativeCalls[Service][Action] extends (
      ...args: infer Args
    ) => infer Answer
      ? (...args: Args) => Answer | Promise<Answer>
      : never;
  };
};

/** Functions that report repeatedly. Their first argument is the callback. */
export type Announcements = {
  [Service in keyof NativeListeners]?: {
    [Action in keyof NativeListeners[Service]]?: NativeListeners[Service][Action] extends (
      ...args: infer Args
    ) => infer Answer
      ? (tell: (answer: Answer) => void, ...args: Args) => void
      : never;
  };
};

type Table = Record<string, Record<string, ((...args: never[]) => unknown) | undefined> | undefined>;

/**
 * A native bridge that answers from these tables. Calls that are missing from both fail with an error that names them.
 */
export function standInPhone(answers: Answers, announcements: Announcements = {}): NativeBridge {
  const find = (table: Table, service: string, action: string) => table[service]?.[action];

  return {
    exec(success, failure, service, action, args = []) {
      // The app's half of the bridge has checked the arguments against the same table.
      const given = args as never[];
      const announce = find(announcements, service, action);
      if (announce) {
        announce(success as never, ...given);
        return;
      }
      const answer = find(answers, service, action);
      if (!answer) failure(new Error(`The stand-in phone has no answer to ${service}.${action}`));
      else callLater(() => answer(...given)).then(success, failure);
    },
  };
}

/** A phone never answers synchronously. */
async function callLater(answer: () => unknown): Promise<unknown> {
  await Promise.resolve();
  return answer();
}
