/*
 * Checks which suffix a language code gets, and that the English and Canadian French label files
 * agree with each other and with the built-in labels.
 */
import { pick } from 'lodash-es';
import { expect, test } from 'vitest';
import english from '../../../public/strings/tarvo.json';
import frenchCanadian from '../../../public/strings/tarvo_fr_CA.json';
import { app } from '../../framework/app';
import { builtInLabels } from '../../strings/built-in-labels';
import { createConfig } from '../config/config';
import { getLanguageSuffix } from './local-labels';

test.each([
  ['fr_CA', '_fr_CA'],
  ['fr-CA', '_fr_CA'],
  ['de_AT', '_de'],
  ['pt-BR', '_pt_BR'],
  ['it_IT', ''],
  ['', ''],
])('uses the label file "tarvo%s" for the language "%s"', (language, suffix) => {
  // The keys mix case and separators, which toCode evens out: "de_AT" becomes "de_at", finds
  // nothing, is cut to "de" and gives "_de".
  app.config = createConfig({ transMap: { fr_ca: 'fr_CA', de: 'de', 'pt-br': 'pt_BR' } });
  expect(getLanguageSuffix(language)).toBe(suffix);
});

test('has the same labels in every label file, and the same English texts as the app', () => {
  // Compares arrays, so the order of the labels has to match too.
  expect(Object.keys(frenchCanadian.app_strings)).toEqual(Object.keys(english.app_strings));
  const repeated = pick(builtInLabels.app_strings, Object.keys(english.app_strings));
  expect(english.app_strings).toMatchObject(repeated);
});
