import { expect, test } from 'vitest';
import { app } from '../../framework/app';
import { Context } from '../../framework/records/context';
import { startScreens } from '../../test-screens';
import { enterArea } from '../../ui/areas/area-loader';
import textareaEdit from '.';
import { TextareaEditView } from './textarea-edit-view';

test('Save stores a long text without trailing empty lines, Cancel discards it', async () => {
  startScreens();
  enterArea(textareaEdit);
  app.controller.navigate('Accounts');
  const account = app.data.createBean('Accounts', { description: 'Bakes' });
  for (const [button, text] of [
    ['save', 'Bakes\n\nat night\n\n'],
    ['cancel', 'Closed'],
  ] as const) {
    const view = await app.areas.loadViewForUser('textarea-edit');
    if (!view) throw new Error('There is no such view.');
    const context = new Context({ parentModel: account, fieldName: 'description' });
    const headerConfig = { save: true, cancel: true };
    const [screen] = app.controller.loadScreen({ view, isDynamic: true, context, headerConfig });
    if (screen instanceof TextareaEditView) screen.setValue('Bakes');
    const input = document.querySelector('textarea');
    if (input) input.value = text;
    document.querySelector<HTMLElement>(`.header__btn--${button}`)?.click();
    expect(document.querySelector('textarea')).toBeNull();
  }
  expect(account.get('description')).toBe('Bakes\n\nat night');
});
