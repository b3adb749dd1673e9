import { pickBy } from 'lodash-es';
import type { ModuleMetadata } from '../metadata-types';

const SUPPORTED_FILTERS = ['default', 'person', 'runtime-operators'];

/** Modules that have their own filter operators in the app. */
const MODULES_WITH_OPERATORS = ['Activities', 'KBContents'];

/** Keeps the lists of predefined filters. The operators for all modules are stored outside of the modules. */
export function reduceFilters(module: ModuleMetadata, name: string): void {
  if (name === 'KBContents') renameRichTextOperators(module);
  if (!module.filters || MODULES_WITH_OPERATORS.includes(name)) return;
  module.filters = pickBy(
    module.filters,
    (filter, key) => SUPPORTED_FILTERS.includes(key) || filter?.meta?.filters,
  );
}

function renameRichTextOperators({ filters }: ModuleMetadata): void {
  const operators = filters?.operators?.meta;
  if (!operators?.htmleditable_tinymce) return;
  operators.htmleditable = operators.htmleditable_tinymce;
  delete operators.htmleditable_tinymce;
}
