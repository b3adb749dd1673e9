import { app } from '../../framework/app';
import { describeData } from './drafts';

/**
 * Sends a request that creates something, and notes it until the answer is there. If the phone has closed the app before that,
 * or the first request is still running, the next attempt sends nothing: it warns the user, who first looks in this place.
 */
export async function sendNoted<Answer>(
  name: string,
  place: string,
  send: () => Promise<Answer>,
  warn: (text: string) => unknown,
): Promise<Answer | undefined> {
  const note = [app.user.get('id'), name] as const;
  if (app.drafts?.take(...note)) {
    const texts = ['LBL_MOBILE_MERGE_UNANSWERED', 'LBL_MOBILE_MAY_EXIST'];
    warn(texts.map((label) => app.lang.get(label, undefined, { place })).join(' '));
    return undefined;
  }
  app.drafts?.keep(...note, describeData(true));
  await app.drafts?.write();
  try {
    return await send();
  } finally {
    app.drafts?.take(...note);
    app.drafts?.write();
  }
}
