import { describeError } from '../http/answer.ts';
import { ApiError } from '../http/api-error.ts';
import { type ApiRequest, bodyMembers, isObject, parseJson } from '../http/api-request.ts';
import { parseQuery } from '../http/query-string.ts';
import type { Call } from './call.ts';

/** Answers several requests at once, in order. If one fails, the others still run. */
export async function answerBulk(call: Call) {
  const { requests } = bodyMembers(call.request.body);
  if (!Array.isArray(requests)) throw new ApiError('invalid_parameter', 'The list of requests is missing');
  const answers = [];
  for (const part of requests) answers.push(await answerPart(call, part));
  return answers;
}

async function answerPart(call: Call, part: unknown) {
  try {
    const contents = await call.dispatch(readPart(call, part));
    return { status: 200, status_text: 'OK', headers: {}, contents };
  } catch (error) {
    const { status, body } = describeError(error);
    return { status, status_text: String(body.error_message), headers: {}, contents: body };
  }
}

/** The path of a part begins with the REST version: `/v11_20/Accounts?max_num=5`. */
function readPart({ request }: Call, part: unknown): ApiRequest {
  if (!isObject(part) || typeof part.url !== 'string') {
    throw new ApiError('invalid_parameter', 'A request of the list has no address');
  }
  const [path = '', ...query] = part.url.split('?');
  if (path.endsWith('/bulk'))
    throw new ApiError('invalid_parameter', 'A list of requests cannot hold another');
  return {
    method: String(part.method ?? part.type ?? 'GET').toUpperCase(),
    path: `/rest/${path.replace(/^\//, '')}`,
    query: parseQuery(query.join('?')),
    headers: { ...request.headers, 'x-timestamp': undefined, ...lowerCaseNames(part.headers) },
    body: typeof part.data === 'string' ? parseJson(part.data) : part.data,
  };
}

function lowerCaseNames(headers: unknown): Record<string, string> {
  const entries = isObject(headers) ? Object.entries(headers) : [];
  return Object.fromEntries(entries.map(([name, value]) => [name.toLowerCase(), String(value)]));
}
