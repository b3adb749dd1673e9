/*
 * Switches the date library's global language, loading a language's module on request. The
 * server's name for the language is matched to a key of the loader table, and the imported module
 * registers itself with the library without activating itself. The global locale changes only
 * after that, and only if no other language has been requested meanwhile.
 */
import dayjs from 'dayjs';
import { explainMissingFile } from '../utils/app-files';

/** Month names and relative times of the languages that servers offer. Loaded when the user has the language. */
const LOCALES: Record<string, () => Promise<unknown>> = {
  ar: () => import('dayjs/locale/ar'),
  bg: () => import('dayjs/locale/bg'),
  ca: () => import('dayjs/locale/ca'),
  cs: () => import('dayjs/locale/cs'),
  da: () => import('dayjs/locale/da'),
  de: () => import('dayjs/locale/de'),
  el: () => import('dayjs/locale/el'),
  es: () => import('dayjs/locale/es'),
  et: () => import('dayjs/locale/et'),
  fi: () => import('dayjs/locale/fi'),
  fr: () => import('dayjs/locale/fr'),
  he: () => import('dayjs/locale/he'),
  hr: () => import('dayjs/locale/hr'),
  hu: () => import('dayjs/locale/hu'),
  it: () => import('dayjs/locale/it'),
  ja: () => import('dayjs/locale/ja'),
  ko: () => import('dayjs/locale/ko'),
  lt: () => import('dayjs/locale/lt'),
  lv: () => import('dayjs/locale/lv'),
  nb: () => import('dayjs/locale/nb'),
  nl: () => import('dayjs/locale/nl'),
  pl: () => import('dayjs/locale/pl'),
  pt: () => import('dayjs/locale/pt'),
  'pt-br': () => import('dayjs/locale/pt-br'),
  ro: () => import('dayjs/locale/ro'),
  ru: () => import('dayjs/locale/ru'),
  sk: () => import('dayjs/locale/sk'),
  sq: () => import('dayjs/locale/sq'),
  sr: () => import('dayjs/locale/sr'),
  sv: () => import('dayjs/locale/sv'),
  th: () => import('dayjs/locale/th'),
  tr: () => import('dayjs/locale/tr'),
  uk: () => import('dayjs/locale/uk'),
  'zh-cn': () => import('dayjs/locale/zh-cn'),
  'zh-tw': () => import('dayjs/locale/zh-tw'),
};

let wanted = 'en';

/**
 * Sets the language of dates, by the server's name for it: "pt_BR", "en_us". Dates are in English until it's loaded.
 */
export async function setDateLocale(language: string): Promise<void> {
  const code = language.toLowerCase().replace('_', '-');
  // The full code is tried before its first two letters: "pt_BR" gives `pt-br`, "de_DE" falls back
  // to `de`, and "en_us" matches neither and becomes `en`.
  const name = [code, code.slice(0, 2)].find((candidate) => candidate in LOCALES) ?? 'en';
  wanted = name;
  // English has no entry in the table, so the optional call skips loading.
  await LOCALES[name]?.().catch(async (error) => {
    throw await explainMissingFile(error);
  });
  // If French is requested while German is still loading, `wanted` is already `fr`, and German
  // finishing late changes nothing.
  if (wanted === name) dayjs.locale(name);
}
