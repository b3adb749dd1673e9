/*
 * Tests how a quote and the groups in its `bundles` collection work together, once for validation
 * and once for field rules. Both run on real beans from a DataManager, while metadata, access
 * rights and validators are small stubs on the shared `app` object. The stubs read `modules`, so a
 * field or rule added there reaches the tests without further setup.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import { Emitter } from '../../framework/emitter';
import type { FieldDefinition, ModuleMetadata } from '../../framework/metadata/metadata-types';
import { DataManager } from '../../framework/records/data-manager';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { addCollectionFieldValidator } from './collection-validation';
import { type CollectionFieldsView, korvelLogic } from './korvel-logic';

/**
 * A rule that copies the name of a group to its notes. The second test reads the notes to see
 * whether the rule ran.
 */
const copyName = { action: 'SetValue', params: { target: 'notes', value: '$name' } };

const modules: Record<string, ModuleMetadata> = {
  Quotes: {
    fields: {
      bundles: { name: 'bundles', type: 'collection', links: ['groups'] },
      groups: { name: 'groups', type: 'link', relationship: 'quote_groups', module: 'Groups' },
    },
  },
  Groups: {
    fields: { name: { name: 'name', required: true }, notes: { name: 'notes', required: true } },
    dependencies: [{ hooks: ['edit'], triggerFields: ['name'], actions: [copyName] }],
  },
};

let quote: TarvoBean;

beforeEach(() => {
  // Each test gets a new DataManager, so records and listeners from one test don't reach the next.
  Object.assign(app, {
    config: {},
    acl: { hasAccessToModel: () => true },
    data: new DataManager(),
    error: { handleValidationError() {} },
    metadata: {
      getField: ({ module, name }: { module: string; name: string }) => modules[module]?.fields?.[name],
      getModule: (module: string, part?: string) => (part ? modules[module]?.[part] : modules[module]),
      getRelationship: () => ({ lhs_module: 'Quotes', rhs_module: 'Groups' }),
      getView: () => ({}),
    },
    plugins: { attach() {} },
    validation: {
      // The result true stands for an error and undefined for a valid value.
      requiredValidator: ({ required }: FieldDefinition, _name: string, _record: unknown, value: unknown) =>
        required && !value ? true : undefined,
      validators: {},
    },
  });
  app.data.declareModels(modules);
  quote = app.data.createBean('Quotes', { id: 'q1' });
  quote.set({ bundles: [{ id: 'g1', _module: 'Groups', _link: 'groups', name: 'Hardware' }] });
});

function validate(): Promise<unknown> {
  // Resolves with the errors even if the quote is invalid, so a valid quote shows as {}.
  return new Promise((resolve) => quote.isValidAsync(undefined, (_isValid, errors) => resolve(errors)));
}

test('validates related records with their parent, and lets each show its own errors', async () => {
  addCollectionFieldValidator(quote, { Groups: ['name'] });
  // The group has no notes although they are required. The result is still {}, because only `name`
  // is listed for Groups.
  expect(await validate()).toEqual({});
  const [first, second] = [{ id: 'g1' }, { id: 'g2' }].map((group) => ({
    ...group,
    _module: 'Groups',
    _link: 'groups',
  }));
  quote.set({ bundles: [first, second] });
  const complained = vi.fn();
  // The listeners are added after the new bundles are set, so they sit on the models that
  // validation will visit.
  for (const group of quote.getRelatedCollection('groups').models)
    group.on('error:validation:name', complained);
  expect(await validate()).toEqual({ bundles: { isCollectionInvalid: true } });
  // One call for each of the two nameless groups. The quote itself reports only that its
  // collection is invalid.
  expect(complained).toHaveBeenCalledTimes(2);
});

test('applies field rules to related records, including new ones, until the view closes', () => {
  const view: CollectionFieldsView = Object.assign(new Emitter(), {
    name: 'edit',
    disposed: false,
    model: quote,
    onFieldStatesChange() {},
    isTyping: () => false,
  });
  korvelLogic.setupForView(view);
  const groups = quote.getRelatedCollection('groups');
  // Added after the setup on purpose: the rule has to reach groups that join later.
  groups.add({ id: 'g2' });
  const name = (value: string) => {
    for (const group of groups.models) group.set('name', value);
    return groups.pluck('notes');
  };
  expect(name('Software')).toEqual(['Software', 'Software']);
  view.trigger('view:dispose');
  // The names change to Services, but the notes keep their last value because the rule no longer
  // runs.
  expect(name('Services')).toEqual(['Software', 'Software']);
  expect(view._korvelLogicContexts).toBeNull();
});
