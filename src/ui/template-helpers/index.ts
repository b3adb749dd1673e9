import Handlebars from 'handlebars/runtime';
import { comment } from './comment-helper';
import { componentHelpers } from './component-helpers';
import { conditionHelpers } from './condition-helpers';
import { iconHelpers } from './icon-helpers';
import { listHelpers } from './list-helpers';
import { searchHelpers } from './search-helpers';
import { textHelpers } from './text-helpers';

/** Teaches the template engine the app's own helpers, beside those that the framework has. */
export function registerTemplateHelpers(): void {
  Handlebars.registerHelper({
    ...componentHelpers,
    ...conditionHelpers,
    ...iconHelpers,
    ...listHelpers,
    ...searchHelpers,
    ...textHelpers,
    comment,
  });
}
