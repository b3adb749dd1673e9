import Handlebars from 'handlebars';
import { templateHelpers } from './template-helpers.ts';

const knownHelpers = Object.fromEntries(templateHelpers.map((name) => [name, true]));

/**
 * Code that the template engine repeats for each helper and that we don't need: names and line numbers, and fallbacks for
 * old runtimes.
 */
const UNUSED = [
  /"name":"\w+",(?="hash":)/g,
  /,"loc":\{"start":\{[^}]*\},"end":\{[^}]*\}\}/g,
  /(?<=lookupProperty = container\.lookupProperty) \|\| function\(.*\) \{[^}]*\}[^}]*\}/g,
];

/**
 * Compiles a template to a script for the engine's runtime. Tests use this too. The engine knows all helpers in
 * advance, so it doesn't search the data for them, and rejects unknown helpers with parameters.
 */
export function precompileTemplate(source: string): string {
  const unindented = source.trim().replace(/\n\s+/g, '\n');
  const script = String(Handlebars.precompile(unindented, { knownHelpers, knownHelpersOnly: true }));
  const used = UNUSED.reduce((rest, part) => rest.replace(part, ''), script);
  // The names of helpers don't come from data, so they need no check.
  return used.replace(/lookupProperty\(helpers,"(\w+)"\)/g, 'helpers.$1');
}
