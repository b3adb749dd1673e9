import { uniq } from 'lodash-es';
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
export function askAboutConflict(options?: Options): Promise<boolean | undefined> {
  const buttonLabels = [app.lang.get('LBL_MOBILE_DISCARD'), app.lang.get('LBL_MOBILE_MERGE')];
  return askEither(app.lang.get('ERR_MOBILE_CONFLICT'), { ...options, buttonLabels, safeButton: 2 });
}

/**
 * The user has filled in fields without knowing what the server has there. True if the user's entries stay, false if the
 * server's values do.
 */
export function askAboutUnseen(
  module: string,
  names: string[],
  options?: Options,
): Promise<boolean | undefined> {
  const labels = names.map((name) => {
    const field = app.data.getRelatedNameField(module, name) ?? app.metadata.getField({ module, name });
    return app.lang.get(field?.vname ?? name, module);
  });
  const question = app.lang.get('ERR_MOBILE_OTHER_VALUES', undefined, { fields: uniq(labels).join(', ') });
  const buttonLabels = [app.lang.get('LBL_MOBILE_KEEP_THEIRS'), app.lang.get('LBL_MOBILE_KEEP_OWN')];
  return askEither(question, { ...options, buttonLabels, safeButton: 0 });
}
