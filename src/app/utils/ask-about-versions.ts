import { uniq } from 'lodash-es';
import { app } from '../../framework/app';
import { getFieldLabel } from '../../framework/components/field-settings';
import { addInseparable } from '../../framework/components/panel-fields';
import { getRecordName } from '../../framework/records/record-names';
import { askEither } from './ask-either';
import { type Choice, describeChoice, findShownField } from './describe-choice';

type Options = Parameters<typeof askEither>[1];

/**
 * Somebody else has changed the same values of a record. True if the user keeps their own, false if they drop them. Set
 * `safeButton` to 0 if the user's values replace the others at once.
 */
export function askAboutConflict(choice?: Choice, options?: Options): Promise<boolean | undefined> {
  const buttonLabels = [app.lang.get('LBL_MOBILE_DISCARD'), app.lang.get('LBL_MOBILE_MERGE')];
  const question = app.lang.get('ERR_MOBILE_CONFLICT');
  return askToChoose(question, choice, { safeButton: 2, ...options, buttonLabels });
}

/**
 * The user has filled in fields without knowing what the server has there. True if the user's entries stay, false if the
 * server's values do.
 */
export function askAboutUnseenValues(
  names: string[],
  choice: Choice,
  options?: Options,
): Promise<boolean | undefined> {
  const { module } = choice.own;
  const labels = names.map((name) => getFieldLabel(findShownField(module, name) ?? { name }, module));
  const question = app.lang.get('ERR_MOBILE_OTHER_VALUES', undefined, { fields: uniq(labels).join(', ') });
  const buttonLabels = [app.lang.get('LBL_MOBILE_KEEP_THEIRS'), app.lang.get('LBL_MOBILE_KEEP_OWN')];
  const fields = addInseparable(names, choice.fields, module);
  return askToChoose(question, { ...choice, fields }, { ...options, buttonLabels, safeButton: 0 });
}

/** Shows the record's name and both versions with the question. */
function askToChoose(question: string, choice?: Choice, options?: Options): Promise<boolean | undefined> {
  if (!choice) return askEither(question, options);
  const title = getRecordName(choice.server) || getRecordName(choice.own) || undefined;
  const text = [question, describeChoice(choice)].filter(Boolean).join('\n\n');
  return askEither(text, { title, ...options });
}
