import { isString } from 'lodash-es';
import { app } from '../../framework/app';
import type { FieldSettings } from '../../framework/components/field-settings';
import { toPairs } from '../../framework/metadata/list-pairs';
import type { TarvoField } from '../base/tarvo-field';

/** An option that the user can select. */
export type Choice = [key: string, text: string];

/** The options of a field: the options themselves, or the name of one of the app's lists. */
export type Options = FieldSettings['options'];

/** The module and field to load the options from, if they aren't the field's own. */
export interface OptionSource {
  module?: string;
  field?: string;
}

/** Returns the options in their original order. Their texts can be labels. */
export function toChoices(options: Options = {}, module?: string): Choice[] {
  if (isString(options)) {
    const texts = app.lang.getAppListStrings(options);
    return app.lang.getAppListKeys(options).map((key) => [key, texts[key] ?? key]);
  }
  const pairs = Array.isArray(options) ? toPairs(options) : Object.entries(options);
  return pairs.map(([key, text]) => [key, app.lang.get(String(text), module)]);
}

/** The keys that a user's role allows, in order. Empty if it allows all of them. */
export type RoleFilter = [key: string, isOffered: boolean][];

/** Returns what the user's role allows from one of the app's lists. */
export function getRoleFilter(options: Options): RoleFilter {
  const filter = isString(options) ? app.metadata.getEditableDropdownFilter(options) : [];
  return Array.isArray(filter) ? filter : [];
}

export interface ChoiceRules {
  /** The record's current value, which the user can always keep. */
  value: string;
  roleFilter: RoleFilter;
  /** Keys that the user can't select at the moment. */
  withheld?: string[];
  isSortedByText?: boolean;
}

/** Returns the options for the user, in display order. */
export function arrangeChoices(
  choices: Choice[],
  { value, roleFilter, withheld = [], isSortedByText = false }: ChoiceRules,
): Choice[] {
  const texts = new Map(choices);
  const keys = roleFilter.length
    ? roleFilter.filter(([key, isOffered]) => isOffered || key === value).map(([key]) => key)
    : [...texts.keys()];
  const offered = keys
    .filter((key) => texts.has(key) && !withheld.includes(key))
    .map((key): Choice => [key, texts.get(key) ?? key]);
  if (isSortedByText) offered.sort(([, a], [, b]) => a.localeCompare(b));
  const hasValue = !offered.length || offered.some(([key]) => key === value);
  // Without its own entry, the dropdown would show the first option instead of the value.
  return hasValue ? offered : [[value, texts.get(value) ?? value], ...offered];
}

/** Returns the key for a new record: the preferred one if it is available, otherwise the first available one. */
export function getDefaultKey(wanted: string, choices: Choice[], roleFilter: RoleFilter): string {
  const offered = roleFilter.filter(([, isOffered]) => isOffered);
  const allowed = (roleFilter.length ? offered : choices).map(([key]) => key);
  return allowed.includes(wanted) ? wanted : (allowed[0] ?? wanted);
}

/** Whether the field is a runtime filter of a report. Such a filter names the field that its options belong to. */
export function isRuntimeFilter(field: TarvoField): boolean {
  return app.componentRegistry.isKindOf(field.view, 'runtime-filters-item');
}
