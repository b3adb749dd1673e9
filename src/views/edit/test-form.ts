import { vi } from 'vitest';
import { page } from 'vitest/browser';
import { SyncAlertManager } from '../../app/errors/sync-alert-manager';
import { SyncableViewsManager } from '../../app/errors/syncable-views-manager';
import { SettingsStore } from '../../app/stores/settings-store';
import { registerFields } from '../../fields/field-registrations';
import { app } from '../../framework/app';
import type { ViewField } from '../../framework/metadata/metadata-types';
import type { Attributes } from '../../framework/records/model';
import { lastRequest } from '../../framework/records/test-app';
import { setUpScreens } from '../../ui/layout/test-screens';
import { registerTemplates } from '../../ui/template-inventory';
import { FormDrafts } from '../drafts/form-drafts';
import * as forms from '../forms';
import { EditView } from './edit-view';

export const FIELDS: ViewField[] = [
  { name: 'name', type: 'text' },
  { name: 'status', type: 'text' },
  { name: 'employees', type: 'text' },
];

export const showConfirm = vi.fn();

export function setFields(fields: ViewField[]): void {
  const views = { edit: { meta: { panels: [{ fields }] } } };
  Object.assign(app.metadata.getModules().Accounts ?? {}, { views });
}

/** Sets up the app for forms, with a module of three fields. */
export function setUpForms(): void {
  setUpScreens();
  registerFields();
  registerTemplates(app.template);
  app.componentRegistry.registerComponent({ cmp: EditView, baseType: 'edit' });
  app.areas.add('forms', forms);
  setFields(FIELDS);
  Object.assign(app.metadata, {
    getViewFields: () => Object.fromEntries(FIELDS.map((field) => [field.name, field])),
  });
  Object.assign(app.user, { get: () => 'u1' });
  Object.assign(app.error, { getErrorString: (rule: string) => rule });
  showConfirm.mockReset();
  Object.assign(app, {
    dialogs: { showConfirm },
    drafts: new FormDrafts(),
    network: { type: 'wifi' },
    settingsStore: new SettingsStore(),
    syncAlertManager: new SyncAlertManager(),
    syncableViewsManager: new SyncableViewsManager(),
  });
}

export function getForm(): EditView {
  const view = app.controller.layoutManager.getRecordLayout()?.getMainView();
  if (!(view instanceof EditView)) throw new Error('There is no form.');
  return view;
}

export const nextTurn = () => new Promise((resolve) => setTimeout(resolve));

export const STORED = {
  id: 'a1',
  name: 'Bakery',
  status: 'New',
  employees: 5,
  date_modified: '2026-01-01T00:00:00+00:00',
};

export function openStored(values: Attributes = {}): EditView {
  app.controller.navigate('Accounts/a1/edit');
  lastRequest().answer({ ...STORED, ...values });
  return getForm();
}

export const getInput = (name: string) => document.querySelector<HTMLInputElement>(`[name="${name}"]`);

/** Types into an input without leaving it. */
export function type(name: string, text: string): void {
  const input = getInput(name);
  input?.focus();
  input?.dispatchEvent(new KeyboardEvent('keydown', { bubbles: true }));
  document.execCommand('selectAll');
  document.execCommand('insertText', false, text);
}

/** Writes a long text of the form, which has its own screen. That stays open. */
export async function writeText(label: string, text: string): Promise<void> {
  await page.getByRole('button', { name: label }).click();
  await page.getByRole('textbox', { name: label }).fill(text);
}

/** Opens a form for a new record over the current screen. */
export function openFormOnTop(): void {
  app.controller.loadScreen({
    view: EditView,
    module: 'Accounts',
    baseType: 'edit',
    action: 'create',
    isDynamic: true,
    data: { byActionButton: true, defaultFieldsValues: { status: 'Proposed' } },
  });
}
