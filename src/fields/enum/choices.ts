import { isString } from 'lodash-es';
import { app } from '../../framework/app';
import type { FieldSettings } from '../../framework/components/field-settings';
import { toPairs } from '../../framework/metadata/list-pairs';
import type { TarvoField } from '../base/tarvo-field';

/** An option as it is offered. */
export type Choice = [key: string, text: string];

/** The options of a field: themselves, or the name of a list of the app. */
export type Options = FieldSettings['options'];

/** Which module and field to load the options of, where they aren't the field's own. */
export interface OptionSource {
  module?: string;
  field?: string;
}

/** The options in their own order. Their texts can be labels. */
export function toChoices(options: Options = {}, module?: string): Choice[] {
  if (isString(options)) {
    const texts = app.lang.getAppListStrings(options);
    return app.lang.getAppListKeys(options).map((key) => [key, texts[key] ?? key]);
  }
  const pairs = Array.isArray(options) ? toPairs(options) : Object.entries(options);
  return pairs.map(([key, text]) => [key, app.lang.get(String(text), module)]);
}

/** Which keys a user's role is offered, in their order; empty when all of them are. */
export type RoleFilter = [key: string, isOffered: boolean][];

/** What the user's role says of a list of the app. */
export function getRoleFilter(options: Options): RoleFilter {
  const filter = isString(options) ? app.metadata.getEditableDropdownFilter(options) : [];
  return Array.isArray(filter) ? filter : [];
}

export interface ChoiceRules {
  /** The record's present value: it can always be kept. */
  value: string;
  roleFilter: RoleFilter;
  /** Keys that can't be chosen now. */
  withheld?: string[];
  isSortedByText?: boolean;
}

/** What the user can choose from, in the order in which it is offered. */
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
  // Without an entry of its own the value would look like the first of the others.
  return hasValue ? offered : [[value, texts.get(value) ?? value], ...offered];
}

/** The key that a new record starts with: the wanted one if it can be chosen, else the first that can. */
export function getDefaultKey(wanted: string, choices: Choice[], roleFilter: RoleFilter): string {
  const offered = roleFilter.filter(([, isOffered]) => isOffered);
  const allowed = (roleFilter.length ? offered : choices).map(([key]) => key);
  return allowed.includes(wanted) ? wanted : (allowed[0] ?? wanted);
}

/** Whether the field is a condition of a report, which names the field that the options belong to. */
export function isRuntimeFilter(field: TarvoField): boolean {
  return app.componentRegistry.isKindOf(field.view, 'runtime-filters-item');
}
