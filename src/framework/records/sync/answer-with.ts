import type { RequestHandle } from '../../api/record-requests';
import type { Endpoint } from '../sync-options';

const NO_REQUEST: RequestHandle = { uid: -1, aborted: false, abort() {} };

/** Answers a load or save with known data, without sending a request. */
export function answerWith(answer: unknown): Endpoint {
  return (_method, _target, _options, { success, complete }) => {
    success(answer, NO_REQUEST);
    complete(NO_REQUEST);
    return undefined;
  };
}
