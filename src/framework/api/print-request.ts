import { maskSecrets, toMaskedJson } from '../mask-secrets';
import type { HttpRequest } from './http-request';

/** Logs a request to the console, without its secrets. */
export function printRequest({ params }: HttpRequest): void {
  const { type, url, data, ...others } = params;
  const lines = [
    '====== Ajax Request Begin ======',
    `${type} ${maskSecrets(url)}`,
    `Payload: ${typeof data === 'string' ? maskSecrets(data) : 'N/A'}`,
    `Parameters: ${toMaskedJson(others)}`,
    '====== Request End ======',
  ];
  console.log(lines.join('\n'));
}
