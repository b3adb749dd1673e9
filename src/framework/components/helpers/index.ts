/*
 * Merges four groups of helpers into one object for the engine; if two share a name, the one from
 * the later group wins.
 */
import Handlebars from 'handlebars/runtime';
import { componentHelpers } from './component-helpers';
import { conditionHelpers } from './condition-helpers';
import { formatHelpers } from './format-helpers';
import { textHelpers } from './text-helpers';

/** Registers the helpers that all templates can use. */
export function registerHelpers(): void {
  Handlebars.registerHelper({
    ...componentHelpers,
    ...conditionHelpers,
    ...formatHelpers,
    ...textHelpers,
  });
}
