import Handlebars from 'handlebars/runtime';
import { comment } from './comment-helper';
import { componentHelpers } from './component-helpers';
import { conditionHelpers } from './condition-helpers';
import { iconHelpers } from './icon-helpers';
import { listHelpers } from './list-helpers';
import { searchHelpers } from './search-helpers';
import { textHelpers } from './text-helpers';

/** Registers the app's own template helpers, in addition to those of the framework. */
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
