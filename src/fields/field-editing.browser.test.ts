/*
 * Checks how fields format a value for reading, put it into an input and turn typed text back into
 * a stored value. Each case sets the user's preferences with setUpFields before it opens a field,
 * because the separators and date format come from there. Typed text enters through the input's
 * change event, and the result is read from the model. The cases cover valid text, text that isn't
 * a number, and a return to the original text.
 */
import { expect, it } from 'vitest';
import { openField, setUpFields } from './test-field';

/**
 * The separators of Dallas and Berlin are exact opposites, so a field that ignores the preferences
 * fails for one of them. Paris groups digits with a narrow no-break space and sets no date
 * formats, as its only row is a currency.
 */
const USERS = {
  Dallas: { datepref: 'm/d/Y', timepref: 'h:ia', decimal_separator: '.', number_grouping_separator: ',' },
  Berlin: { datepref: 'd.m.Y', timepref: 'H:i', decimal_separator: ',', number_grouping_separator: '.' },
  Zurich: { datepref: 'Y-m-d', timepref: 'H.i', decimal_separator: '.', number_grouping_separator: "'" },
  Paris: { decimal_separator: ',', number_grouping_separator: '\u202f' },
};

// Inputs show numbers without grouping but with the user's decimal separator, and dates in ISO
// form. For Berlin, "1.234,50" loses its dot and the comma becomes the decimal point, which gives
// 1234.5. A float is stored as a number and rounded to the precision of 2, so 0.125 becomes 0.13.
// Typed integers and currencies are stored as strings.
it.each<
  [
    user: keyof typeof USERS,
    type: string,
    value: unknown,
    shown: string,
    inInput: string,
    typed: string,
    saved: unknown,
  ]
>([
  ['Dallas', 'int', 1234567, '1,234,567', '1234567', '2,500', '2500'],
  ['Berlin', 'int', 1234567, '1.234.567', '1234567', '2.500', '2500'],
  ['Zurich', 'int', 0, '0', '0', ' about 5 ', 'about 5'],
  ['Dallas', 'float', 1234.5678, '1,234.57', '1234.57', '0.125', 0.13],
  ['Berlin', 'float', '1234.5678', '1.234,57', '1234,57', '1.234,50', 1234.5],
  ['Dallas', 'currency', 1234.5, '$1,234.50', '1234.50', '$ 99.9', '99.9'],
  ['Berlin', 'currency', '1234.5', '$1.234,50', '1234,50', '1.234,50', '1234.5'],
  ['Zurich', 'currency', null, '', '', "1'000", '1000'],
  ['Paris', 'currency', -1234.5, '$-1\u202f234,50', '-1234,50', '$-1\u202f234,60', '-1234.6'],
  ['Dallas', 'date', '2024-02-29', '02/29/2024', '2024-02-29', '2028-02-29', '2028-02-29'],
  ['Berlin', 'date', '2024-02-29', '29.02.2024', '2024-02-29', '', ''],
  ['Zurich', 'date', '2024-02-29T12:00:00', '2024-02-29', '2024-02-29', '2024-03-01', '2024-03-01'],
  ['Berlin', 'phone', '+49 30 1', '+49 30 1', '+49 30 1', ' 030 2 ', '030 2'],
  ['Berlin', 'url', 'a.example', 'a.example', 'a.example', ' https:// ', ''],
])(
  '%s sees a %s of %j as "%s", edits "%s", and "%s" becomes %j',
  (user, type, value, shown, inInput, typed, saved) => {
    setUpFields({ ...USERS[user], decimal_precision: 2 });
    const field = openField('detail', { type }, { name: value });
    expect(field.$('.field-detail__value').text().trim()).toBe(shown);
    // Opening the form must not write the formatted text back, so the model still has to hold the
    // raw value here.
    const { $el, model } = openField('edit', { type }, { name: value });
    expect([$el.find('input').val(), model.get('name')]).toEqual([inInput, value]);
    $el.find('input').val(typed).trigger('change');
    expect(model.get('name')).toBe(saved);
  },
);

// In Berlin the dot groups digits, so "99.50" must not silently turn into 9950. Notations that
// JavaScript itself would accept, such as "1e3" and "0x10", are refused too.
it.each([
  ['Berlin', 'currency', '99.50'],
  ['Berlin', 'int', '1.5'],
  ['Dallas', 'float', '1,5'],
  ['Dallas', 'currency', '1,50.000'],
  ['Dallas', 'currency', '1e3'],
  ['Dallas', 'currency', 'minus 5'],
  ['Dallas', 'float', '0x10'],
] as const)('%s gets no other number for a %s typed as "%s", but a message', async (user, type, typed) => {
  setUpFields(USERS[user]);
  const { $el, model } = openField('edit', { type }, { name: 7 });
  $el.find('input').val(typed).trigger('change');
  const broken = await new Promise((resolve) =>
    model.isValidAsync(model.fields, (_ok, errors) => resolve(errors)),
  );
  expect(broken).toMatchObject({ name: { number: expect.any(String) } });
  // A change event makes the field show the model's value again. The rejected text has to survive
  // that, so that the user can correct it.
  model.trigger('change:name');
  expect($el.find('input').val()).toBe(typed);
});

it.each([
  ['text', null],
  ['int', 60],
  ['float', '0.12345'],
  ['currency', 1234.567],
])('a %s is %j again when the user enters the original text', (type, value) => {
  setUpFields();
  const field = openField('edit', { type }, { name: value });
  // The backup holds the value from before the edit. The input shows less than that, for example a
  // rounded "0.12345", so the exact value can't be recovered from the text alone.
  field.context.set('_modelBackup', { name: value });
  const shown = String(field.$('input').val());
  field.$('input').val('5').trigger('change');
  // Proves that the first edit reached the model. Without it, the last check would also pass if no
  // edit was stored.
  expect(field.model.get('name')).not.toBe(value);
  field.$('input').val(shown).trigger('change');
  expect(field.model.get('name')).toBe(value);
});
