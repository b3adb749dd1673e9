import Handlebars from 'handlebars';
import { templateHelpers } from './template-helpers.ts';

const knownHelpers = Object.fromEntries(templateHelpers.map((name) => [name, true]));

/**
 * Script of a template, as the runtime of the engine takes it. Tests make theirs in the same way. With the helpers
 * known, nothing is looked up twice; an unknown one with parameters is refused.
 */
export function precompileTemplate(source: string): string {
  return String(Handlebars.precompile(source.trim(), { knownHelpers, knownHelpersOnly: true }));
}
