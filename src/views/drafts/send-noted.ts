import { app } from '../../framework/app';
import { awaitCreation } from '../../offline/requests/failures';
import { KeptData } from './kept-data';

/**
 * Like `awaitCreation`, but also notes the request until the answer is there. If the phone has closed the app before that,
 * or the first request is still running, the next attempt sends nothing: it warns the user, who first looks in this place.
 */
export async function sendNoted<Answer>(
  name: string,
  place: string,
  send: () => Promise<Answer>,
  warn: (text: string) => unknown,
): Promise<Answer | undefined> {
  const note = new KeptData<true>(name);
  if (note.get()) {
    note.end();
    const texts = ['LBL_MOBILE_MERGE_UNANSWERED', 'LBL_MOBILE_MAY_EXIST'];
    warn(texts.map((label) => app.lang.get(label, undefined, { place })).join(' '));
    return undefined;
  }
  await note.keep(true);
  try {
    return await awaitCreation(place, send());
  } finally {
    note.end();
  }
}
