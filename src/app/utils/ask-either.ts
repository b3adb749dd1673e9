import { app } from '../../framework/app';

type Options = Parameters<typeof app.dialogs.showConfirm>[1];

/**
 * Asks a question in which both answers do something. Returns undefined if the user closes it instead, for example with
 * the Back button.
 */
export async function askEither(question: string, options?: Options): Promise<boolean | undefined> {
  let isClosed = false;
  const answer = await app.dialogs.showConfirm(question, {
    ...options,
    callback: (button) => {
      isClosed = !button;
    },
  });
  return isClosed ? undefined : answer;
}

/** Somebody else has changed the same values of a record. True if the user keeps their own, false if they drop them. */
export function askAboutConflict(title?: string, signal?: AbortSignal): Promise<boolean | undefined> {
  return askEither(app.lang.get('ERR_MOBILE_CONFLICT'), {
    title,
    signal,
    buttonLabels: [app.lang.get('LBL_MOBILE_DISCARD'), app.lang.get('LBL_MOBILE_MERGE')],
  });
}
