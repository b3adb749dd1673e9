import Handlebars from 'handlebars';
import { templateHelpers } from './template-helpers.ts';

const knownHelpers = Object.fromEntries(templateHelpers.map((name) => [name, true]));

/** What the engine writes many times and nobody reads: the line of each helper, and a way out for old runtimes. */
const UNUSED = [
  /,"loc":\{"start":\{[^}]*\},"end":\{[^}]*\}\}/g,
  /(?<=lookupProperty = container\.lookupProperty) \|\| function\(.*\) \{[^}]*\}[^}]*\}/g,
];

/**
 * Script of a template, as the runtime of the engine takes it. Tests make theirs in the same way. With the helpers
 * known, nothing is looked up twice; an unknown one with parameters is refused.
 */
export function precompileTemplate(source: string): string {
  const script = String(Handlebars.precompile(source.trim(), { knownHelpers, knownHelpersOnly: true }));
  return UNUSED.reduce((rest, part) => rest.replace(part, ''), script);
}
