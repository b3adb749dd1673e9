import { ExpressionParser } from '../../src/expressions/index.ts';
import type { SampleField } from '../module-definition.ts';

/** A rule for forms: when a field changes, it sets, shows or locks other fields. */
export interface Dependency {
  name: string;
  /** The screens that apply the rule: those for editing records, those for viewing them, or both. */
  hooks: ('edit' | 'view' | 'all')[];
  trigger: string;
  triggerFields?: string[];
  onload?: boolean;
  actions?: DependencyAction[];
  notActions?: DependencyAction[];
}

interface DependencyAction {
  action: 'SetValue' | 'SetVisibility' | 'SetRequired' | 'ReadOnly' | 'SetOptions' | 'AssignTo';
  params: Record<string, unknown>;
}

const parser = new ExpressionParser();

/** The rules that result from the fields themselves: calculated values, and choices that depend on another field. */
export function describeFieldDependencies(fields: Record<string, SampleField>): Dependency[] {
  return Object.entries(fields).flatMap(([name, { formula, calculated, default: errorValue, ...field }]) => [
    ...(calculated && typeof formula === 'string' ? [calculatedValue(name, formula, errorValue)] : []),
    ...(isGrid(field.visibility_grid) ? [choices(name, field.visibility_grid, String(field.options))] : []),
  ]);
}

/** If a value can't be calculated, the field gets its default value. */
function calculatedValue(target: string, formula: string, errorValue: unknown): Dependency {
  return {
    name: `${target}_value`,
    hooks: ['edit'],
    trigger: 'true',
    triggerFields: [...new Set(parser.getFieldsFromExpression(formula))],
    onload: true,
    actions: [{ action: 'SetValue', params: { target, value: formula, errorValue } }],
  };
}

/** The field that the choices depend on, with the remaining choices for each of its values. */
interface VisibilityGrid {
  trigger: string;
  values: Record<string, string[]>;
}

function isGrid(grid: unknown): grid is VisibilityGrid {
  return typeof grid === 'object' && grid !== null && 'values' in grid;
}

function choices(target: string, { trigger, values }: VisibilityGrid, list: string): Dependency {
  const pairs = Object.entries(values).map(([value, keys]) => `enum("${value}", ${writeList(keys)})`);
  return {
    name: `${target}_choices`,
    hooks: ['edit', 'view'],
    trigger: 'true',
    triggerFields: [trigger],
    onload: true,
    actions: [
      {
        action: 'SetOptions',
        params: { target, keys: `getListWhere($${trigger}, enum(${pairs.join(', ')}))`, labels: `"${list}"` },
      },
    ],
  };
}

function writeList(keys: string[]): string {
  return `enum(${keys.map((key) => `"${key}"`).join(', ')})`;
}
