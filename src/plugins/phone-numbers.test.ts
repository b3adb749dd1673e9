/*
 * Checks how text and labeled entries become one flat list of numbers.
 */
import { expect, test } from 'vitest';
import { getSplitPhoneNumbers } from './phone-numbers';

test('splits phone numbers and keeps their labels', () => {
  // The empty piece is dropped before numbering, so the second number gets 2, not 3.
  expect(getSplitPhoneNumbers('030 1; ; 030 2')).toEqual([{ 1: '030 1' }, { 2: '030 2' }]);
  expect(getSplitPhoneNumbers([{ Mobile: '0171,0172' }, '030'])).toEqual([
    { Mobile: '0171' },
    { Mobile: '0172' },
    { 1: '030' },
  ]);
});

test('reads numbers in Arabic writing', () => {
  expect(getSplitPhoneNumbers('+966 ٥٠ ٥٥٥، ۰۲۱')).toEqual([{ 1: '+966 50 555' }, { 2: '021' }]);
});
