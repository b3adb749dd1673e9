/*
 * Draws a horizontal group in an edit form, changes one member and checks that the model gets the
 * member's value but no attribute named after the group.
 */
import { expect, test } from 'vitest';
import { app } from '../../framework/app';
import { openField, setUpFields } from '../test-field';

test('only the members of a group store a value', () => {
  setUpFields();
  const { view, model } = openField('edit');
  const def = { name: 'size', type: 'fieldset', orientation: 'horizontal', fields: ['floors', 'rooms'] };
  // Asking for the placeholder creates the members, so this has to happen while the view renders.
  view.template = () => String(app.view.createField({ view, def, viewDefs: def }).getPlaceholder());
  view.render();
  view.$('input[name="rooms"]').val('8').trigger('change');
  expect([model.get('rooms'), model.has('size')]).toEqual(['8', false]);
});
