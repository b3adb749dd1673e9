import Handlebars from 'handlebars';

/** Script of a template, as the runtime of the engine takes it. Tests make theirs in the same way. */
export function precompileTemplate(source: string): string {
  return String(Handlebars.precompile(source.trim()));
}
