/*
 * Checks that `findBarriers` judges each text of a drawing by the shape beneath it, not by the
 * colours of the page around it.
 */
import { expect } from 'vitest';
import { findBarriers } from './barriers.ts';
import { journey } from './journey.ts';

journey('texts in drawings have to stand out from what is painted beneath them', async ({ browser }) => {
  const page = await browser.newPage();
  const label = (text: string, x: number, fill: string) =>
    `<text x="${x}" y="20" fill="${fill}">${text}</text>`;
  // The path leaves out the area right of x=180 and above y=80. Texts at x=4 are therefore on
  // green, and those at x=200 on the white page.
  await page.setContent(`<!doctype html><html lang="en"><title>Deals</title><main><h1>Deals</h1>
    <svg viewBox="0 0 500 100" style="color: white"><g fill="#3c910e">
      <path d="M0,0 H180 V80 H500 V100 H0 Z" />
      ${label('white on green', 4, '#fff')}
      ${label('black beside it', 200, '#000')}
      ${label('pale on green', 4, '#9c9')}
      ${label('pale beside it', 200, '#999')}
    </g></svg></main></html>`);
  const problem = 'too little contrast in a drawing';
  expect(await findBarriers(page)).toEqual([`${problem}: pale on green`, `${problem}: pale beside it`]);
});
