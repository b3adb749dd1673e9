/*
 * Checks that text from users can't add a field to an address, while `+`, `,` and `@` stay
 * readable in the receiver.
 */
import { expect, test } from 'vitest';
import { buildCallAddress, buildMailAddress, buildSmsAddress } from './message-addresses';

// An `&` in a subject becomes `%26` and a `?` in a recipient `%3F`, so neither starts a new field.
// Without a text, the SMS address ends after the number.
test.each([
  [
    buildMailAddress(
      'ann@a.example,bo@b.example',
      'R&D: 50% more?',
      'First\r\n\r\nhttps://crm.example/#Accounts/1',
    ),
    'mailto:ann@a.example,bo@b.example?subject=R%26D%3A%2050%25%20more%3F' +
      '&body=First%0D%0A%0D%0Ahttps%3A%2F%2Fcrm.example%2F%23Accounts%2F1',
  ],
  [buildMailAddress('', 'x&bcc=a@b.example', ''), 'mailto:?subject=x%26bcc%3Da%40b.example&body='],
  [buildMailAddress('x?bcc=a@b.example', '', ''), 'mailto:x%3Fbcc%3Da@b.example?subject=&body='],
  [buildSmsAddress('+1 555', 'Tea & cake?', true), 'sms:+1%20555&body=Tea%20%26%20cake%3F'],
  [buildSmsAddress('555', 'Hi', false), 'sms:555?body=Hi'],
  [buildSmsAddress('555', '', false), 'sms:555'],
  [buildCallAddress('+1 (555) 010#2'), 'tel:+1%20(555)%20010%232'],
])('%s', (address, expected) => {
  expect(address).toBe(expected);
});
