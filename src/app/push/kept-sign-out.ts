import { pick } from 'lodash-es';
import { HttpError } from '../../framework/api/http-error';
import type { HttpParameters } from '../../framework/api/http-layer';
import type { RequestOptions } from '../../framework/api/record-requests';
import { app } from '../../framework/app';

const KEY = 'UnsentSignOut';

/**
 * Keeps the request of a sign-out that hasn't reached the server. Otherwise the server would go on sending the user's
 * notifications to this phone, whoever uses it next.
 */
export function keepSignOut({ request, isRefusal }: HttpError, { device_id }: RequestOptions): void {
  if (isRefusal || !device_id) return;
  const kept = pick(request.params, 'type', 'url', 'headers', 'contentType', 'data');
  app.keychain?.setWithNoCache(KEY, JSON.stringify(kept));
}

/** Sends the kept request, with the former user's tokens. If there is no answer again, it stays for the next time. */
export async function sendKeptSignOut(): Promise<void> {
  const kept = await app.keychain?.fetchWithNoCache(KEY);
  if (!kept) return;
  // The sign-in page of a Wi-Fi also answers with the status 200, but not with JSON.
  const request: HttpParameters = { ...JSON.parse(kept), dataType: 'json', ignoresAnswer: true };
  const failure = await app.api.http.request({ ...request, timeout: app.api.timeout }).then(
    () => undefined,
    (error: unknown) => error,
  );
  if (!failure || (failure instanceof HttpError && failure.isRefusal)) app.keychain?.cut(KEY);
}
