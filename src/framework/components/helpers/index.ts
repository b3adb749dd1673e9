import Handlebars from 'handlebars/runtime';
import { componentHelpers } from './component-helpers';
import { conditionHelpers } from './condition-helpers';
import { formatHelpers } from './format-helpers';
import { textHelpers } from './text-helpers';

/** Teaches the template engine the helpers that every template can use. */
export function registerHelpers(): void {
  Handlebars.registerHelper({
    ...componentHelpers,
    ...conditionHelpers,
    ...formatHelpers,
    ...textHelpers,
  });
}
