/*
 * Prepares the shared `app` for tests of fields and draws a single field in a view. `setUpFields`
 * has to run first, because it registers the field classes and templates and supplies the services
 * and metadata that fields read. `openField` then fills a record, creates a view around its
 * context and returns the field already rendered.
 */
import { Acl } from '../framework/access/acl';
import { app } from '../framework/app';
import { CurrencyHelper } from '../framework/format/currency';
import { MathHelper } from '../framework/format/math';
import type { FieldDefinition } from '../framework/metadata/metadata-types';
import { Context } from '../framework/records/context';
import { EnumOptionsManager } from '../framework/records/enum-options';
import type { Attributes } from '../framework/records/model';
import { TarvoView } from '../ui/tarvo-view';
import { registerTemplates } from '../ui/template-inventory';
import { setUpApp } from '../ui/test-app';
import { TarvoField } from './base/tarvo-field';
import { registerFields } from './field-registrations';

/**
 * One rate is text and the others are numbers, and one currency is inactive, so tests meet both
 * forms and both statuses.
 */
const CURRENCIES = {
  '-99': { symbol: '$', iso4217: 'USD', conversion_rate: 1, status: 'Active' },
  eur: { symbol: '€', iso4217: 'EUR', conversion_rate: '0.5', status: 'Active' },
  old: { symbol: 'F', iso4217: 'FRF', conversion_rate: 6, status: 'Inactive' },
};

/** Sets up the parts of the app that fields need, for a user with these preferences. */
export function setUpFields(preferences: Record<string, unknown> = {}): void {
  setUpApp();
  registerFields();
  registerTemplates(app.template);
  Object.assign(app, {
    ...{ acl: new Acl(), currency: new CurrencyHelper(), math: new MathHelper() },
    enumOptionsManager: new EnumOptionsManager(),
  });
  // Errors appear as the name of their rule, so tests can compare them without translated texts.
  app.error.getErrorString = (rule: string) => rule;
  // Only "no" denies, so without entries every module right is granted. A record's `_acl` can
  // still deny something.
  app.user.getAcls = () => ({});
  app.user.getPreference = (name: string) => preferences[name];
  Object.assign(app.metadata, {
    getBaseCurrencyId: () => '-99',
    getConfig: () => ({}),
    getCurrencies: () => CURRENCIES,
    // The map holds only the listed ids. Plain indexing would also find inherited names such as
    // "constructor".
    getCurrency: (id: string) => new Map(Object.entries(CURRENCIES)).get(id),
  });
}

class EditView extends TarvoView {
  override fallbackFieldTemplate = 'edit';

  override isEditView(): boolean {
    return true;
  }
}

interface FieldPlace {
  /** The screen creates a new record. */
  isCreate?: boolean;
  /** Definitions of the record's other fields, and of the tested field if the screen defines it differently. */
  others?: FieldDefinition[];
}

/** Draws a field of a record with these values, on an "edit" screen or a read-only one. */
export function openField(
  viewName: string,
  def: Partial<FieldDefinition> = {},
  values: Attributes = {},
  { isCreate = false, others = [] }: FieldPlace = {},
): TarvoField {
  const modelId = isCreate ? undefined : 'a1';
  const context = new Context({ module: 'Accounts', modelId, create: isCreate }).prepare();
  const record = context.get('model');
  const settings = { name: 'name', type: 'text', ...def };
  if (record) {
    // For a repeated name the last definition wins, so one in `others` replaces `settings` on the
    // record, while the field itself is still created with `settings`.
    record.fields = Object.fromEntries([settings, ...others].map((field) => [field.name, field]));
    record.set({ name: 'Bakery', ...values });
  }
  const viewClass = viewName === 'edit' ? EditView : TarvoView;
  const view = app.view.createView({ name: viewName, type: viewClass, context });
  // Removes the view of an earlier test. The new one must be in the document to have a layout and
  // computed styles.
  document.body.replaceChildren(view.el);
  const field = app.view.createField({ view, def: settings, viewDefs: settings });
  view.$el.append(field.el);
  view._renderField(field, field.el);
  if (!(field instanceof TarvoField)) throw new Error('The type has another class.');
  return field;
}
