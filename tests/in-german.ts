import { escapeRegExp } from 'lodash-es';
import { appStrings, lists } from '../server/data/index.ts';
import { modules } from '../server/modules/index.ts';

const labels = modules.flatMap(({ singular, fields, labels: more = {} }) => [
  singular,
  ...Object.values(fields).map(({ label }) => label),
  ...Object.values(more),
]);
const texts = [...labels, ...Object.values(appStrings)].map(({ en_us, de_DE }) => [en_us, de_DE]);
const choices = Object.values(lists).flatMap(({ en_us, de_DE }) => {
  const german = new Map(Object.entries(de_DE));
  return Object.entries(en_us).map(([key, text]) => [text, german.get(key)]);
});
const translations = [...texts, ...choices];

/** What a German user sees instead of an English text of the sample server. Names of records stay as they are. */
export function inGerman(english: string): RegExp {
  const [, created] = /^New (.+)/.exec(english) ?? [];
  if (created) return new RegExp(`Neu: ${inGerman(created).source}`);
  const found = translations.filter(([text]) => text === english).map(([, german]) => String(german));
  return new RegExp((found.length ? found : [english]).map(escapeRegExp).join('|'));
}
