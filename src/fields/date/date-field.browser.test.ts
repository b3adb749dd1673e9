/*
 * Opens date fields, with and without a time, in a real browser and checks what the inputs show
 * against what the record holds. The tests mostly set an input's value and trigger the event the
 * field listens for. Where the browser itself has to build up a value from keystrokes, they type
 * on a real keyboard instead. The iPhone tests switch the platform flags before they open a field,
 * because the field picks its event while it binds the input.
 */
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { cdp, userEvent } from 'vitest/browser';
import { app } from '../../framework/app';
import { openField, setUpFields } from '../test-field';

beforeEach(() => setUpFields());
// Runs even after a failed test, so a replaced clock can't leak into the next one.
afterEach(() => vi.useRealTimers());

it.each([
  ['date', '2024-02-29'],
  ['datetimecombo', new Date(2024, 1, 29, 9, 30).toISOString()],
])('a new record gets the default of a %s field, but stays empty once cleared', (type, value) => {
  // Replaces only Date, so real timers keep running. The 20 seconds matter for the field with a
  // time: its default goes through the minutes of the inputs and comes out as 9:30:00 on February
  // 29.
  vi.useFakeTimers({ now: new Date(2024, 1, 28, 9, 30, 20), toFake: ['Date'] });
  const def = { type, display_default: '+1 day' };
  const field = openField('edit', def, { name: undefined }, { isCreate: true });
  expect(field.model.get('name')).toBe(value);
  field.$('.clear-button').trigger('click');
  // Rendering runs the default logic again, which must leave the cleared value alone.
  field.render();
  expect(field.model.get('name')).toBe('');
  expect(openField('edit', def, { name: undefined }).model.get('name')).toBeUndefined();
});

it('accepts a day without redrawing the input, and shows the placeholder again when it is cleared', () => {
  const field = openField('edit', { type: 'date', required: true }, { name: '' });
  const input = field.$('input').get(0);
  const isHintShown = () => field.$('.placeholder:not(.hide)').length > 0;
  expect([isHintShown(), field.$('.clear-button').length]).toEqual([true, 0]);
  // The field saves without a redraw, so the input must still be the same element afterwards, and
  // the placeholder has to be updated separately.
  field.$('input').val('2024-02-29').trigger('change');
  expect([isHintShown(), field.model.get('name'), field.$('input').get(0)]).toEqual([
    false,
    '2024-02-29',
    input,
  ]);
  field.$('input').val('').trigger('change');
  expect(isHintShown()).toBe(true);
});

it('on an iPhone, ignores the days that the wheels pass until the user leaves the input', () => {
  Object.assign(app.platform, { ios: true, phone: true });
  const field = openField('edit', { type: 'date' }, { name: '2024-02-28' });
  field.$('input').val('2024-02-29').trigger('change');
  expect(field.model.get('name')).toBe('2024-02-28');
  field.$('input').trigger('blur');
  expect(field.model.get('name')).toBe('2024-02-29');
});

it('on an iPhone, clears a day that was just entered', () => {
  Object.assign(app.platform, { ios: true, phone: true });
  const field = openField('edit', { type: 'date' }, { name: '' });
  // An input with text has a cross.
  field.$('input').trigger('focus').val('2024-02-29').parent().addClass('not-empty');
  // The record is still empty here, so there is no change to save. The button has to update the
  // classes by itself.
  field.$('.clear-button').trigger('click');
  expect(field.$('.not-empty')).toHaveLength(0);
  field.$('input').trigger('blur');
  expect([field.$('input').val(), field.model.get('name')]).toEqual(['', '']);
});

it('on an iPhone, takes over a time at once, because other fields can follow it', () => {
  Object.assign(app.platform, { ios: true, phone: true });
  const field = openField(
    'edit',
    { type: 'datetimecombo' },
    { name: new Date(2024, 1, 29, 9).toISOString() },
  );
  // Going back to 09:00 shows that the field remembers 10:00. If it still compared with the time
  // it opened with, it would ignore the second change.
  for (const [time, hour] of [
    ['10:00', 10],
    ['09:00', 9],
  ] as const) {
    field.$('[type="time"]').val(time).trigger('change');
    expect(field.model.get('name')).toBe(new Date(2024, 1, 29, hour).toISOString());
  }
});

it('keeps the old value when the entered day does not exist', async () => {
  const field = openField('edit', { type: 'date' }, { name: '2024-02-29' });
  field.$('input').trigger('focus');
  // 2023 has no February 29. Only keystrokes can enter such a day, because a date input turns an
  // impossible value set by script into an empty one. Leaving the input draws the record's day
  // again.
  await userEvent.keyboard('02292023{Tab}{Tab}');
  expect([field.model.get('name'), field.$('input').val()]).toEqual(['2024-02-29', '2024-02-29']);
});

it('keeps the exact time until the user changes it', () => {
  const moment = new Date(2024, 1, 29, 9, 30, 20);
  const field = openField('edit', { type: 'datetimecombo' }, { name: moment.toISOString() });
  const [day, time] = field.$('input').get();
  // Both inputs still match what the field last showed, so the 20 seconds in the record survive.
  field.$('input').trigger('change');
  expect(field.model.get('name')).toBe(moment.toISOString());
  if (time instanceof HTMLInputElement) time.value = '10:45';
  field.$('input').trigger('change');
  expect(field.model.get('name')).toBe(new Date(2024, 1, 29, 10, 45).toISOString());
  if (day instanceof HTMLInputElement) day.value = '';
  field.$('input').trigger('change');
  expect([field.model.get('name'), field.$('[type="time"]').val()]).toEqual(['', '']);
});

it('lets the user type on the day when the clocks go forward, and then shows the time that is stored', async () => {
  const moveTo = (timezoneId: string) => cdp().send('Emulation.setTimezoneOverride', { timezoneId });
  await moveTo('Europe/Berlin');
  // Also runs when an expectation fails, so later tests don't inherit the time zone.
  onTestFinished(async () => void (await moveTo('')));
  const field = openField('edit', { type: 'datetimecombo' }, { name: '2027-03-28T09:00:00Z' });
  const input = field.$('[type="time"]');
  input.trigger('focus');
  await userEvent.keyboard('0230AM');
  expect(input.val()).toBe('02:30');
  // Berlin skips from 02:00 to 03:00 on this day, so 02:30 is stored as 01:30 UTC, which is 03:30
  // there. The input only shows that once the user leaves it.
  input.trigger('blur');
  expect([input.val(), field.model.get('name')]).toEqual(['03:30', '2027-03-28T01:30:00.000Z']);
});
