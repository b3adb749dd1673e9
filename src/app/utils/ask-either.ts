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
