import type { Page } from 'playwright';
import { getMedian, getWork, inMilliseconds, repeat } from './measure.ts';

const MODULES = ['Accounts', 'Leads', 'Cases', 'Opportunities', 'Notes', 'Calls', 'Meetings'];

/** Opening lists, and loading them further. */
export async function measureLists(page: Page): Promise<Record<string, string>> {
  const rows = page.locator('#content article');
  const [opened, drawn]: [number[], number[]] = [[], []];
  for (const module of MODULES) {
    opened.push(await getWork(page, () => openList(page, module)));
    drawn.push(await getWork(page, () => page.evaluate(drawPlainly)));
  }
  const [open, plain] = [getMedian(opened), getMedian(drawn)];

  await openList(page, 'Contacts');
  const addPage = () =>
    getWork(page, async () => {
      const count = await rows.count();
      await rows.last().scrollIntoViewIfNeeded();
      await rows.nth(count).waitFor();
    });
  const early = await repeat(addPage, 3);
  while ((await rows.count()) < 500) await addPage();
  const late = await repeat(addPage, 3);
  return {
    'Opening a list of 20': inMilliseconds(open),
    'beside: the same rows by plain page code (limit 4 times)': `${inMilliseconds(plain)}   ${(open / plain).toFixed(1)} times`,
    'Adding a page to 20 rows': inMilliseconds(getMedian(early)),
    'beside: adding a page to 500 rows': inMilliseconds(getMedian(late)),
  };
}

/** Follows the link of the main menu, which needn't be open for that. */
async function openList(page: Page, module: string): Promise<void> {
  await page.locator(`#menu-left a[href="#${module}"]`).dispatchEvent('click');
  await page.locator('#content article').nth(19).waitFor();
}

/** Runs in the page: puts copies of the rows in their place, element by element. */
function drawPlainly(): void {
  const copy = (node: Node): Node => {
    if (!(node instanceof Element)) return document.createTextNode(node.textContent ?? '');
    const element = document.createElement(node.tagName);
    for (const { name, value } of node.attributes) element.setAttribute(name, value);
    element.append(...Array.from(node.childNodes, copy));
    return element;
  };
  const items = document.querySelector('#content .items');
  const box = document.createElement('div');
  box.className = 'items';
  box.append(...Array.from(items?.children ?? [], copy));
  items?.replaceWith(box);
}
