import { range } from 'lodash-es';
import { beforeAll, test } from 'vitest';
import { History, type Step } from './test-history';
import { startServices } from './test-phone';

beforeAll(startServices);

test('an answer that arrives in the middle of a change does not undo any of it', {
  timeout: 60_000,
}, async () => {
  for (const moment of range(12)) {
    await History.play([
      { do: 'tick', a: 0, b: 0 },
      { do: 'network', a: 1, b: 0 },
      { do: 'edit', a: 3, b: 0 },
      { do: 'network', a: 0, b: 0 },
      { do: 'theirEdit', a: 0, b: 2 },
      { do: 'hold', a: 0, b: 0 },
      { do: 'readRecord', a: 0, b: 0 },
      { do: 'hold', a: 2, b: moment },
      { do: 'edit', a: 0, b: 2 },
    ]);
  }
});

/** Histories that once failed, or that easily detect a fault. */
const REGRESSIONS: Record<string, Step[]> = {
  'a link is refused, and colleagues edit its account and another one': [
    { do: 'network', a: 1, b: 0 },
    { do: 'link', a: 1, b: 0 },
    { do: 'network', a: 0, b: 0 },
    { do: 'fault', a: 3, b: 0 },
    { do: 'tick', a: 0, b: 0 },
    { do: 'theirEdit', a: 0, b: 2 },
    { do: 'theirEdit', a: 1, b: 2 },
  ],
  'a record is cleaned up while its deletion waits behind another change, and the clock is slow': [
    { do: 'createRelated', a: 1, b: 1 },
    { do: 'hold', a: 0, b: 0 },
    { do: 'create', a: 2, b: 0 },
    { do: 'network', a: 1, b: 0 },
    { do: 'clock', a: 0, b: 0 },
    { do: 'delete', a: 4, b: 0 },
    { do: 'cleanUp', a: 2, b: 0 },
    { do: 'hold', a: 1, b: 0 },
  ],
  'a clean-up runs while a new contact waits to be sent': [
    { do: 'tick', a: 0, b: 0 },
    { do: 'fault', a: 0, b: 1 },
    { do: 'createRelated', a: 4, b: 0 },
    { do: 'cleanUp', a: 5, b: 0 },
  ],
  'a contact waits to be moved to another account, and the server still shows the first one': [
    { do: 'link', a: 1, b: 0 },
    { do: 'tick', a: 0, b: 0 },
    { do: 'network', a: 1, b: 0 },
    { do: 'link', a: 0, b: 0 },
    { do: 'network', a: 0, b: 0 },
    { do: 'readList', a: 0, b: 1 },
  ],
  'a new account is undone after a contact was created for it': [
    { do: 'network', a: 1, b: 0 },
    { do: 'create', a: 0, b: 0 },
    { do: 'createRelated', a: 0, b: 2 },
    { do: 'undo', a: 0, b: 0 },
    { do: 'network', a: 0, b: 0 },
  ],
  'a new account is undone after the user has commented on it': [
    { do: 'network', a: 1, b: 0 },
    { do: 'create', a: 0, b: 0 },
    { do: 'comment', a: 2, b: 0 },
    { do: 'undo', a: 0, b: 0 },
  ],
  'a deletion is refused after the record was marked as a favorite': [
    { do: 'hold', a: 0, b: 0 },
    { do: 'delete', a: 0, b: 0 },
    { do: 'network', a: 1, b: 0 },
    { do: 'favorite', a: 0, b: 0 },
    { do: 'hold', a: 1, b: 0 },
  ],
  'a comment is refused because its account was deleted, and the user deletes the account too': [
    { do: 'network', a: 1, b: 0 },
    { do: 'theirDelete', a: 0, b: 0 },
    { do: 'comment', a: 0, b: 0 },
    { do: 'delete', a: 0, b: 0 },
  ],
  'a proxy answers instead of the CRM while a change waits': [
    { do: 'network', a: 1, b: 0 },
    { do: 'edit', a: 0, b: 0 },
    { do: 'network', a: 0, b: 0 },
    { do: 'fault', a: 5, b: 0 },
    { do: 'tick', a: 0, b: 0 },
  ],
  'another user signs in while a change waits that gets no answer': [
    { do: 'block', a: 0, b: 0 },
    { do: 'edit', a: 0, b: 0 },
    { do: 'lend', a: 1, b: 0 },
  ],
  'the server disables offline mode while a change waits that gets no answer': [
    { do: 'block', a: 0, b: 0 },
    { do: 'edit', a: 0, b: 0 },
    { do: 'switchOff', a: 0, b: 0 },
  ],
  'an unfollowed favorite is made a favorite again without a network': [
    { do: 'favorite', a: 0, b: 0 },
    { do: 'unfollow', a: 0, b: 0 },
    { do: 'network', a: 1, b: 0 },
    { do: 'favorite', a: 0, b: 0 },
  ],
  'the star is removed that the full phone could not note': [
    { do: 'full', a: 0, b: 0 },
    { do: 'favorite', a: 0, b: 0 },
    { do: 'full', a: 1, b: 0 },
    { do: 'network', a: 1, b: 0 },
    { do: 'favorite', a: 0, b: 1 },
  ],
  'the line items of a new deal are undone one by one': [
    { do: 'network', a: 1, b: 0 },
    { do: 'sell', a: 0, b: 2 },
    { do: 'undo', a: 1, b: 0 },
    { do: 'undo', a: 1, b: 0 },
    { do: 'network', a: 0, b: 0 },
  ],
  'a line item is moved to a new deal, which is undone': [
    { do: 'network', a: 1, b: 0 },
    { do: 'sell', a: 0, b: 1 },
    { do: 'sell', a: 0, b: 1 },
    { do: 'resell', a: 1, b: 0 },
    { do: 'undo', a: 0, b: 0 },
  ],
  'a new deal is undone': [
    { do: 'network', a: 1, b: 0 },
    { do: 'sell', a: 0, b: 2 },
    { do: 'undo', a: 0, b: 0 },
    { do: 'network', a: 0, b: 0 },
  ],
  'a line item of a new deal is moved to another new one, and the first deal is undone': [
    { do: 'network', a: 1, b: 0 },
    { do: 'sell', a: 0, b: 1 },
    { do: 'sell', a: 0, b: 0 },
    { do: 'resell', a: 0, b: 1 },
    { do: 'undo', a: 0, b: 0 },
    { do: 'network', a: 0, b: 0 },
  ],
  'the only line item of a new deal is refused and deleted': [
    { do: 'network', a: 1, b: 0 },
    { do: 'sell', a: 0, b: 1 },
    { do: 'network', a: 0, b: 0 },
    { do: 'fault', a: 3, b: 1 },
    { do: 'tick', a: 0, b: 0 },
    { do: 'undo', a: 0, b: 0 },
  ],
  'the server refuses a new price, and a colleague adds another line item to the deal': [
    { do: 'sell', a: 0, b: 1 },
    { do: 'price', a: 0, b: 0 },
    { do: 'network', a: 1, b: 0 },
    { do: 'price', a: 0, b: 2 },
    { do: 'network', a: 0, b: 0 },
    { do: 'fault', a: 3, b: 0 },
    { do: 'tick', a: 0, b: 0 },
    { do: 'theirSale', a: 0, b: 0 },
    { do: 'tick', a: 0, b: 0 },
  ],
  'the price of a line item is changed just before and after the connection is lost': [
    { do: 'sell', a: 0, b: 1 },
    { do: 'price', a: 0, b: 0 },
    { do: 'network', a: 1, b: 0 },
    { do: 'price', a: 0, b: 1 },
  ],
  'the server hides a deal while the price of its line item is saved': [
    { do: 'sell', a: 0, b: 1 },
    { do: 'fault', a: 4, b: 4 },
    { do: 'price', a: 0, b: 0 },
  ],
  'a deal gets its first line item without a network, which is undone': [
    { do: 'network', a: 1, b: 0 },
    { do: 'sell', a: 0, b: 0 },
    { do: 'sellMore', a: 0, b: 0 },
    { do: 'undo', a: 1, b: 0 },
    { do: 'network', a: 0, b: 0 },
  ],
  'the server hides a line item that the user is changing': [
    { do: 'sell', a: 0, b: 2 },
    { do: 'sellMore', a: 0, b: 0 },
    { do: 'fault', a: 4, b: 0 },
    { do: 'edit', a: 7, b: 0 },
  ],
  'the answer to a new deal with line items is lost': [
    { do: 'tick', a: 0, b: 0 },
    { do: 'fault', a: 1, b: 3 },
    { do: 'sell', a: 0, b: 0 },
    { do: 'sell', a: 0, b: 2 },
  ],
  'the user undoes the price of a line item that a colleague has changed, too': [
    { do: 'sell', a: 0, b: 2 },
    { do: 'network', a: 1, b: 0 },
    { do: 'theirSale', a: 1, b: 7 },
    { do: 'price', a: 0, b: 0 },
    { do: 'network', a: 0, b: 0 },
    { do: 'sell', a: 0, b: 0 },
    { do: 'undo', a: 0, b: 0 },
  ],
  'the server refuses a change of a quote': [
    { do: 'offer', a: 0, b: 1 },
    { do: 'haggle', a: 0, b: 0 },
    { do: 'network', a: 1, b: 0 },
    { do: 'haggle', a: 0, b: 1 },
    { do: 'haggle', a: 0, b: 2 },
    { do: 'network', a: 0, b: 0 },
    { do: 'fault', a: 3, b: 2 },
    { do: 'tick', a: 0, b: 0 },
  ],
  'the user fills in fields of a record that the phone has only seen in a list': [
    { do: 'theirCreate', a: 0, b: 0 },
    { do: 'network', a: 1, b: 0 },
    { do: 'edit', a: 4, b: 2 },
    { do: 'tag', a: 4, b: 0 },
    { do: 'network', a: 0, b: 0 },
  ],
  'a colleague edits a new account before the phone learns that it was created': [
    { do: 'lose', a: 0, b: 0 },
    { do: 'create', a: 0, b: 0 },
    { do: 'theirEdit', a: 4, b: 0 },
  ],
  'a colleague deletes such an account': [
    { do: 'lose', a: 0, b: 0 },
    { do: 'create', a: 0, b: 0 },
    { do: 'theirDelete', a: 4, b: 0 },
  ],
  'a change is undone whose answer was lost': [
    { do: 'lose', a: 1, b: 0 },
    { do: 'edit', a: 0, b: 0 },
    { do: 'network', a: 0, b: 0 },
    { do: 'undo', a: 0, b: 0 },
  ],
  'the phone cannot read a deal again at once, of which a colleague has changed a line item': [
    { do: 'sell', a: 1, b: 2 },
    { do: 'network', a: 1, b: 0 },
    { do: 'theirSale', a: 0, b: 3 },
    { do: 'sellMore', a: 0, b: 0 },
    { do: 'fault', a: 2, b: 5 },
    { do: 'network', a: 0, b: 0 },
    { do: 'edit', a: 5, b: 0 },
  ],
  'the phone dies before a page of the download is stored': [
    { do: 'death', a: 0, b: 0 },
    { do: 'download', a: 0, b: 1 },
  ],
};

test.each(Object.entries(REGRESSIONS))('%s', async (_what, steps) => {
  await History.play(steps);
});
