import type { HelperOptions } from 'handlebars';

/** Takes the engine's options from a helper's arguments: they come after the values. */
export function takeOptions(args: unknown[]): HelperOptions {
  return args.pop() as HelperOptions;
}
