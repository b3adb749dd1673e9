/*
 * Shows how the edit form of a quote copes with many line items, by timing the same steps on a
 * quote of 50 items and on one of 5. Both quotes are created through the server, and their ids
 * lead the page to the forms. For each quote, the openings come first, and the last one leaves the
 * line items on screen for the quantity changes that follow. The medians for the small quote
 * become the yardsticks for the large one.
 */
import type { Page } from 'playwright';
import { signInAt } from '../server/test-client.ts';
import { type Figure, median } from './figures.ts';
import { bring, discardForm, follow, forgetScreens, startMeter } from './measure.ts';

const RUNS = 9;

/** Opens the line items of a small quote and of a large one, and changes quantities in them. */
export async function measureQuotes(page: Page): Promise<Figure[]> {
  const user = await signInAt(new URL(page.url()).origin, 'max');
  const [few, many] = [
    await measureQuote(page, await makeQuote(user, 5)),
    await measureQuote(page, await makeQuote(user, 50)),
  ];
  return [
    {
      what: 'Opening 50 line items of a quote',
      value: many.opening,
      unit: 'ms',
      yardstick: { what: 'opening 5', value: few.opening },
      goal: 12,
    },
    {
      what: 'From a quantity to the new total among them',
      value: many.changing,
      unit: 'ms',
      yardstick: { what: 'among 5', value: few.changing },
      goal: 3,
    },
  ];
}

/** Creates a quote with this many line items, in groups of ten. */
async function makeQuote(user: Awaited<ReturnType<typeof signInAt>>, count: number): Promise<string> {
  const items = Array.from({ length: count }, (_, index) => ({
    name: `Part ${index}`,
    discount_price: 10 + index,
    position: index % 10,
  }));
  // A count of 50 gives five groups, the second with items 10 to 19 at positions 0 to 9. A count
  // of 5 gives a single group, because slice stops at the end of the list.
  const groups = Array.from({ length: Math.ceil(count / 10) }, (_, position) => ({
    position,
    name: position ? `Room ${position}` : '',
    default_group: position === 0,
    products: { create: items.slice(10 * position, 10 * position + 10) },
  }));
  const body = {
    name: `${count} parts`,
    billing_account_id: 'account-1',
    date_quote_expected_closed: '2027-01-01',
    product_bundles: { create: groups },
  };
  return (await user.send('POST Quotes', { body })).body.id;
}

async function measureQuote(page: Page, id: string) {
  const measure = await startMeter(page);
  const opened: number[] = [];
  for (let run = 0; run < RUNS; run++) {
    await forgetScreens(page);
    // Opening the form stays outside the measured part, which covers just the switch to the line
    // items.
    await bring(page, '.view__edit .field', 5, () => follow(page, `#Quotes/${id}/edit`));
    opened.push(
      await measure(() => bring(page, '.qli-totals__total', 1, () => page.evaluate(showLineItems))),
    );
  }
  const changed: number[] = [];
  for (let run = 0; run < RUNS; run++) {
    // The quantities run from 2 to 10, so each run sets another value than the run before and the
    // total has to change.
    changed.push(
      await measure(() => bring(page, '.qli-totals__total', 1, () => page.evaluate(changeQuantity, run + 2))),
    );
  }
  await discardForm(page);
  return { opening: median(opened), changing: median(changed) };
}

function showLineItems(): void {
  document.querySelector<HTMLElement>('.tab[data-tab-index="1"]')?.click();
}

function changeQuantity(quantity: number): void {
  const input = document.querySelector<HTMLInputElement>('.qli-item [name=quantity]');
  if (!input) return;
  input.value = String(quantity);
  // Setting the value from a script fires no event, so the change is announced by hand. It
  // bubbles, as a real one does, to reach listeners on outer elements too.
  input.dispatchEvent(new Event('change', { bubbles: true }));
}
