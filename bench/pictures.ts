/*
 * Picks photos on the edit form of a contact and turns the samples into two figures: the time
 * until a large JPEG is seen, and the longest stall of the page while it takes in a HEIC file. The
 * functions after the exported one are handed to page.evaluate, so they can use their arguments
 * and the page's globals but no constant or import from here. The JPEG has to be drawn first,
 * because it stays on window, where both the app's run and the plain canvas run pick it up. The
 * form is discarded at the end.
 */
import { readFileSync } from 'node:fs';
import type { Page } from 'playwright';
import { type Figure, median } from './figures.ts';
import { bring, discardForm, follow } from './measure.ts';

const RUNS = 7;
/**
 * Base64 text can go to the page as an argument of page.evaluate; pickHeic turns it back into
 * bytes.
 */
const HEIC = readFileSync(new URL('../tests/files/photo.heic', import.meta.url)).toString('base64');

/** Selects 12-megapixel photos on a form, and waits until the form shows them. */
export async function measurePictures(page: Page): Promise<Figure[]> {
  await bring(page, '.field--image', 1, () => follow(page, '#Contacts/contact-9/edit'));
  await page.evaluate(drawPhoto);
  const shown: number[] = [];
  const scaled: number[] = [];
  const delays: number[] = [];
  // The decoder loads with the first picture.
  await page.evaluate(pickHeic, HEIC);
  // Each round takes one sample of each kind, so a slow spell of the machine falls on the app's
  // time and on its yardstick alike.
  for (let run = 0; run < RUNS; run++) {
    shown.push(await page.evaluate(pickPhoto));
    scaled.push(await page.evaluate(scalePhoto));
    delays.push(await page.evaluate(pickHeic, HEIC));
  }
  await discardForm(page);
  return [
    {
      what: 'A photo of 12 megapixels until it is seen',
      value: median(shown),
      unit: 'ms',
      yardstick: { what: 'scaled by plain canvas code', value: median(scaled) },
      goal: 2,
    },
    {
      what: 'Longest delay of the page while it gets one of an iPhone',
      value: median(delays),
      unit: 'ms',
      yardstick: { what: 'unnoticeable delay', value: 50 },
      goal: 1,
    },
  ];
}

// These functions run in the page.

async function drawPhoto(): Promise<void> {
  const canvas = new OffscreenCanvas(4000, 3000);
  const context = canvas.getContext('2d');
  // Overlapping rectangles give the JPEG detail, as a blank canvas would shrink to a tiny file.
  // The remainders scatter them without chance, so each benchmark draws the same picture: index 6
  // lands at x = 4146 % 4000 = 146 and y = 2802.
  for (let index = 0; context && index < 5000; index++) {
    context.fillStyle = `hsl(${(index * 37) % 360} 60% 50%)`;
    context.fillRect((index * 691) % 4000, (index * 467) % 3000, 300, 200);
  }
  const blob = await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.9 });
  Object.assign(window, { photo: new File([blob], 'photo.jpg', { type: 'image/jpeg' }) });
}

/** Milliseconds until the form shows the photo. */
async function pickPhoto(): Promise<number> {
  const input = document.querySelector<HTMLInputElement>('.field--image .input_upload');
  const picture = document.querySelector<HTMLImageElement>('.field--image .avatar__picture');
  if (!input || !picture) throw new Error('The form has no picture.');
  const transfer = new DataTransfer();
  transfer.items.add(Reflect.get(window, 'photo'));
  input.files = transfer.files;
  const start = performance.now();
  // The listener has to be there before the change event goes out, or a quick load could be missed
  // and the wait would never end.
  const isShown = new Promise((resolve) => picture.addEventListener('load', resolve, { once: true }));
  input.dispatchEvent(new Event('change', { bubbles: true }));
  await isShown;
  return performance.now() - start;
}

/** The same without the app. */
async function scalePhoto(): Promise<number> {
  const start = performance.now();
  const photo: File = Reflect.get(window, 'photo');
  const image = new Image();
  image.src = URL.createObjectURL(photo);
  await image.decode();
  // 0.7 times 4000 by 3000, so the proportions stay the same.
  const canvas = Object.assign(document.createElement('canvas'), { width: 2800, height: 2100 });
  canvas.getContext('2d')?.drawImage(image, 0, 0, 2800, 2100);
  const blob = await new Promise<Blob | null>((resolve) => {
    canvas.toBlob(resolve, 'image/jpeg', 0.85);
  });
  const result = new Image();
  if (blob) result.src = URL.createObjectURL(blob);
  await new Promise((resolve) => result.addEventListener('load', resolve, { once: true }));
  return performance.now() - start;
}

/**
 * How long the page couldn't react at most, until the form shows a photo in a format that browsers can't read.
 */
async function pickHeic(content: string): Promise<number> {
  const input = document.querySelector<HTMLInputElement>('.field--image .input_upload');
  const picture = document.querySelector<HTMLImageElement>('.field--image .avatar__picture');
  if (!input || !picture) throw new Error('The form has no picture.');
  const bytes = Uint8Array.from(atob(content), (letter) => letter.charCodeAt(0));
  const transfer = new DataTransfer();
  transfer.items.add(new File([bytes], 'photo.heic', { type: 'image/heic' }));
  input.files = transfer.files;
  let [longest, last] = [0, performance.now()];
  // Without a delay the timer ticks as often as the browser allows, and a gap between two ticks
  // shows how long the page was busy. Ticks at 5, 10 and 90 ms give gaps of 5 and 80, so longest
  // becomes 80.
  const timer = setInterval(() => {
    const now = performance.now();
    longest = Math.max(longest, now - last);
    last = now;
  });
  const isShown = new Promise((resolve) => picture.addEventListener('load', resolve, { once: true }));
  input.dispatchEvent(new Event('change', { bubbles: true }));
  await isShown;
  // Leaves time for another tick after the picture has loaded. Otherwise the timer could be
  // cleared before it has recorded the last stall.
  await new Promise((resolve) => setTimeout(resolve, 100));
  clearInterval(timer);
  return longest;
}
