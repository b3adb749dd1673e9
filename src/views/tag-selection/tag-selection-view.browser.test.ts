/*
 * Runs the tag picker in a browser with faked answers from device and server. The tests open it
 * through `pick()`, answer its first request, type a name and then compare the titles in the list
 * or the records that the choice resolves to.
 */
import '../../styles';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { lastRequest, requests } from '../../framework/records/test-app';
import { enterArea } from '../../ui/areas/area-loader';
import { pick } from '../../ui/pick';
import { answerFromDevice, answerPage } from '../list/test-list';
import { setUpPickers } from '../pickers/test-pickers';
import tagSelection from '.';

beforeEach(() => {
  setUpPickers();
  // Messages appear as the name of their rule, which the test of an invalid name looks for.
  app.error.getErrorString = (rule) => rule;
  enterArea(tagSelection);
});
afterEach(() => app.controller.disposeDynamic());

/**
 * The id is the length of the name, so names in one list need different lengths: `VIP` gets 3 and
 * `VIP 2` gets 5.
 */
const toTag = (name: string) => ({ id: name.length.toString(), name, name_lower: name.toLowerCase() });
const type = (text: string) => page.getByRole('textbox').fill(text);
/**
 * Has to poll, because typing starts a search only after a delay.
 */
const waitForRequests = (count: number) => expect.poll(() => requests.length).toBe(count);
const getNames = () => [...document.querySelectorAll('.list-item__title')].map((title) => title.textContent);

/** Opens the tag picker for a record with the given tags, and returns the given search results. */
async function open(present: string[], found: string[]): Promise<{ choice: Promise<TarvoBean[] | null> }> {
  const excludeRecords = present.map(toTag);
  const choice = pick({ screen: 'tag-selection', module: 'Tags', title: 'Add', excludeRecords });
  await waitForRequests(1);
  answerPage(found.map(toTag));
  return { choice };
}

// No tag is called exactly `Key`, so a new one is offered first. `vip` matches `VIP` regardless of
// case, so no new tag appears, even when `VIP` itself is hidden because the record has it.
test.each<[typed: string, present: string[], found: string[], offered: string[]]>([
  ['Key', [], ['Key customer', 'Keyboard'], ['Key LBL_TAG_NEW_TAG', 'Key customer', 'Keyboard']],
  ['vip', [], ['VIP', 'VIP 2'], ['VIP', 'VIP 2']],
  ['vip', ['VIP'], ['VIP', 'VIP 2'], ['VIP 2']],
])('typing "%s" for a record with %j finds %j and offers %j', async (typed, present, found, offered) => {
  await open(present, ['Fair']);
  await type(typed);
  await waitForRequests(2);
  expect(lastRequest().params?.filter).toEqual([{ name_lower: { $starts: typed } }]);
  const records = found.map(toTag);
  const answerFromServer = answerFromDevice(records);
  expect(getNames()).toEqual(offered);
  const added = toTag(`${typed} from the server`);
  await answerFromServer({ part: 'answered', page: { records: [...records, added], next_offset: -1 } });
  // The second answer passes through the same filter and must not add the new tag twice.
  await expect.poll(getNames).toEqual([...offered, added.name]);
});

// The space is trimmed. The comma makes the text invalid, so the name falls back to the last one
// searched for.
test.each([
  ['Big ', 'Big'],
  ['Bigger', 'Bigger'],
  ['Big,', 'Big'],
])(
  'after "Big", returns "%s" as a new tag "%s" with only its name, so that the server creates it',
  async (typed, name) => {
    const { choice } = await open([], []);
    await type('Big');
    await waitForRequests(2);
    answerPage([]);
    // The list still offers what was typed before.
    await type(typed);
    await page.getByRole('button', { name: 'Big LBL_TAG_NEW_TAG' }).click();
    // The item in the list has a generated id, which must not reach the caller.
    const created = [{ name, name_lower: name.toLowerCase() }];
    expect((await choice)?.map(({ attributes }) => attributes)).toEqual(created);
  },
);

test('rejects an invalid name, and keeps the earlier results', async () => {
  await open([], ['Fair']);
  await type('a,b');
  await expect.element(page.getByText('tagNameInvalid')).toBeVisible();
  // The single request is the one from opening the picker.
  expect([requests.length, getNames()]).toEqual([1, ['Fair']]);
});
