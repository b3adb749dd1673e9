import { beforeEach, expect, test } from 'vitest';
import { app } from '../framework/app';
import type { ComponentClass } from '../framework/components/component-classes';
import { Field } from '../framework/components/field';
import { TarvoView } from './tarvo-view';
import { setUpApp } from './test-app';

class List extends TarvoView {}
class TeamList extends List {}
class Edit extends TarvoView {}
class TaskEdit extends Edit {}
class NoteEdit extends TaskEdit {}
class BetterEdit extends Edit {}
class Amount extends Field {}

type Row = [cmp: ComponentClass, baseType?: string, module?: string];

beforeEach(() => setUpApp());

test.each<[string, Row[], Record<string, ComponentClass | undefined>]>([
  [
    "a module's own class takes precedence",
    [
      [List, 'list'],
      [TeamList, 'list', 'Teams'],
    ],
    { list: List, 'list Teams': TeamList, 'list Notes': List },
  ],
  [
    'the later of two registrations wins',
    [
      [List, 'list'],
      [Edit, 'list'],
      [TeamList, 'list', 'Teams'],
      [TaskEdit, 'list', 'Teams'],
    ],
    { list: Edit, 'list Teams': TaskEdit },
  ],
  [
    'a class for a single module is not used for others',
    [[TeamList, 'list', 'Teams']],
    { list: undefined, 'list Notes': undefined },
  ],
  [
    "without a type a module's class is registered where its nearest ancestor is",
    [
      [Edit, 'edit'],
      [TaskEdit, 'edit', 'Tasks'],
      [NoteEdit, undefined, 'Notes'],
    ],
    { edit: Edit, 'edit Tasks': TaskEdit, 'edit Notes': NoteEdit },
  ],
  [
    'without type and module a class replaces its nearest ancestor everywhere, and stops there',
    [[Edit, 'edit'], [Edit, 'edit', 'Calls'], [TaskEdit, 'edit', 'Tasks'], [BetterEdit]],
    { edit: BetterEdit, 'edit Calls': BetterEdit, 'edit Tasks': TaskEdit },
  ],
  ['a class without a registered ancestor changes nothing', [[Edit, 'edit'], [TeamList]], { edit: Edit }],
  [
    'a view lookup never returns a field',
    [
      [List, 'list'],
      [Amount, 'list'],
    ],
    { list: List },
  ],
])('%s', (_rule, registrations, expected) => {
  for (const [cmp, baseType, module] of registrations) {
    app.componentRegistry.registerComponent({ cmp, baseType, module });
  }
  for (const [place, viewClass] of Object.entries(expected)) {
    const [baseType = '', module] = place.split(' ');
    expect(app.componentRegistry.findViewClass({ baseType, module }), place).toBe(viewClass);
  }
});

test("a misspelled name finds nothing, and doesn't compile", () => {
  // @ts-expect-error: the name of the form for repeating meetings has two "r".
  expect(app.componentRegistry.getViewClass('recurence-edit')).toBeUndefined();
});

test('returns the base class only on request', () => {
  const find = (shouldReturnDefault: boolean) =>
    (['view', 'field'] as const).map((table) =>
      app.componentRegistry.getCmpClass(table, { baseType: 'unknown', shouldReturnDefault }),
    );
  expect(find(false)).toEqual([undefined, undefined]);
  expect(find(true)).toEqual([app.view.TarvoView, app.view.TarvoField]);
});
