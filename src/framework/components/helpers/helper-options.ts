import type { HelperOptions } from 'handlebars';

/** Removes the engine's options from a helper's arguments and returns them. They come after the values. */
export function takeOptions(args: unknown[]): HelperOptions {
  return args.pop() as HelperOptions;
}
