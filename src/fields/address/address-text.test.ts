/*
 * Writes the same record as several lines and as one line, with whichever address parts have a
 * value, down to none at all.
 */
import { beforeEach, expect, test } from 'vitest';
import { app } from '../../framework/app';
import { startApp } from '../../test-app';
import { joinAddress, joinLine } from './address-text';

/**
 * The street has a Windows line break, which joinAddress keeps and joinLine turns into a comma and
 * a space.
 */
const address = { street: 'Rua das Flores 58\r\n2nd floor', postalcode: '1100-078', city: 'Lisbon' };

beforeEach(() => startApp());

test.each([
  [
    address,
    'Rua das Flores 58\r\n2nd floor\n1100-078 Lisbon',
    'Rua das Flores 58, 2nd floor, 1100-078 Lisbon',
  ],
  [{ street: address.street }, address.street, 'Rua das Flores 58, 2nd floor'],
  [{ postalcode: address.postalcode, country: 'Portugal' }, '1100-078 Portugal', '1100-078 Portugal'],
  [{}, '', ''],
])('%j', (values, lines, line) => {
  const account = app.data.createBean('Accounts', values);
  const names = ['street', 'postalcode', 'city', 'country'];
  expect([joinAddress(account, names), joinLine(account, names)]).toEqual([lines, line]);
});
