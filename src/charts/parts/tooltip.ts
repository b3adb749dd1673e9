/*
 * Builds the HTML of tooltips and shows, moves and removes their elements. `single` and `multi`
 * turn a record into HTML that `show` can insert; `show` then appends the element and lets
 * `position` place it. No reference is kept here: `cleanup` finds the tooltips in the document by
 * the classes that `show` sets.
 */
import type { ChartStrings } from './strings';
import { type Gravity, placeTooltip } from './tooltip-place';

type Text = string | number | null | undefined;

interface SingleValue {
  key: Text;
  label: Text;
  value: Text;
  /** A number, without "%". */
  percent?: Text;
  msg?: Text;
}

interface ValueOfGroup {
  groupName: Text;
  groupLabel: Text;
  seriesName?: Text;
  seriesLabel?: Text;
  valueName: Text;
  valueLabel: Text;
  percent?: Text;
  msg?: Text;
}

const SIDES = ['top', 'right', 'bottom', 'left'];
const FADING_TIME = 500;
const ARROW_HALF = 5;

const ENTITIES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
};

/** Escapes text for the HTML of a tooltip. Every value in such HTML has to go through this function. */
export function escapeHtml(value: unknown): string {
  // Replaces all characters in one pass, so the "&" of a new entity isn't escaped again. Null and
  // undefined become an empty string.
  return String(value ?? '').replace(/[&<>"']/g, (letter) => ENTITIES[letter] ?? letter);
}

/** Shows a tooltip next to the pointer. Doesn't escape the HTML: see `escapeHtml`. */
export function show(
  event: MouseEvent,
  html: string,
  gravity: Gravity = 's',
  distance = 5,
  container: Element = document.body,
  classes = 'fv-tooltip',
): HTMLElement {
  const tooltip = document.createElement('div');
  tooltip.className = `${classes} tooltip xy-tooltip in`;
  // Invisible until it has its place. It has to be in the document before `position` runs, because
  // a detached element has a size of 0.
  tooltip.style.opacity = '0';
  const inner = document.createElement('div');
  inner.className = 'tooltip-inner';
  inner.innerHTML = html;
  const arrow = document.createElement('div');
  arrow.className = 'tooltip-arrow';
  tooltip.append(inner, arrow);
  container.append(tooltip);
  position(container, tooltip, event, gravity, distance);
  tooltip.style.opacity = '1';
  return tooltip;
}

/** Moves a tooltip next to the pointer. */
export function position(
  container: Element,
  tooltip: HTMLElement,
  event: MouseEvent,
  gravity: Gravity = 's',
  distance = 5,
): void {
  const { left, top } = container.getBoundingClientRect();
  const { scrollLeft, scrollTop, clientWidth: width, clientHeight: height } = container;
  // Converts the pointer from the window to the scrolled content: 250 in the window, with the
  // container at 50 and scrolled by 30, is 250 - 50 + 30 = 230.
  const place = placeTooltip(
    {
      pointer: { x: event.clientX - left + scrollLeft, y: event.clientY - top + scrollTop },
      size: { width: tooltip.offsetWidth, height: tooltip.offsetHeight },
      view: { left: scrollLeft, top: scrollTop, width, height },
    },
    gravity,
    distance,
  );
  // A tooltip can be moved repeatedly and may switch sides, so the old side has to go first.
  tooltip.classList.remove(...SIDES);
  tooltip.classList.add(place.side);
  tooltip.style.left = `${place.left}px`;
  tooltip.style.top = `${place.top}px`;
  const arrow = tooltip.querySelector<HTMLElement>('.tooltip-arrow');
  // A shift of -40 gives a margin of -45px. It applies to the top if the tooltip is beside the
  // pointer, and to the left if it is above or below.
  const margin = `${place.arrowShift - ARROW_HALF}px`;
  const isBeside = place.side === 'left' || place.side === 'right';
  if (arrow) arrow.style.margin = isBeside ? `${margin} 0 0` : `0 0 0 ${margin}`;
}

/** Fades out the tooltips of all charts, then removes them. */
export function cleanup(): void {
  const shown = document.querySelectorAll<HTMLElement>('.tooltip.xy-tooltip');
  for (const tooltip of shown) {
    tooltip.style.opacity = '0';
    // Without its old classes, a fading tooltip isn't found by another `cleanup`. The timer only
    // removes the elements of this list, so a tooltip that is shown in the meantime stays.
    tooltip.className = 'fvtooltip-pending-removal out';
  }
  setTimeout(() => {
    for (const tooltip of shown) tooltip.remove();
  }, FADING_TIME);
}

/** Returns the texts in the HTML of a tooltip, for example "Stage, Prospecting, Count, 5". */
export function readText(html: string): string {
  // The content of a template is inert: parsing it doesn't run scripts or load images.
  const { content } = Object.assign(document.createElement('template'), { innerHTML: html });
  const texts: string[] = [];
  const walker = document.createTreeWalker(content, NodeFilter.SHOW_TEXT);
  while (walker.nextNode()) texts.push(walker.currentNode.textContent?.trim() ?? '');
  return texts.filter(Boolean).join(', ');
}

/** Returns the HTML for one value. */
export function single(record: SingleValue, strings: ChartStrings): string {
  const fill = createFill(record);
  return [
    `<div class="tooltip-header"><strong>${fill('key')}</strong></div>`,
    `<div class="tooltip-grid">${row(fill('label'), fill('value'))}${percentRow(record, strings)}</div>`,
    status(record),
  ].join('');
}

/** Returns the HTML for a value that belongs to a group and a series. */
export function multi(record: ValueOfGroup, strings: ChartStrings): string {
  // A missing `seriesName` leaves out the whole row, but a missing `seriesLabel` shows the word
  // "seriesLabel".
  const fill = createFill(record);
  return [
    '<div class="tooltip-grid">',
    row(fill('groupName'), fill('groupLabel')),
    isGiven(record.seriesName) ? row(fill('seriesName'), fill('seriesLabel')) : '',
    row(fill('valueName'), fill('valueLabel')),
    `${percentRow(record, strings)}</div>`,
    status(record),
  ].join('');
}

/** Shows the name of a missing field. */
const createFill =
  <Fields extends object>(record: Fields) =>
  (name: keyof Fields & string) =>
    escapeHtml(isGiven(record[name]) ? record[name] : name);

/**
 * 0 counts as given, so a `percent` of 0 is shown as "0%".
 */
const isGiven = (value: unknown) => value !== undefined && value !== null && value !== '' && value !== false;

/**
 * Inserts both texts unchanged, so callers have to escape them first.
 */
const row = (name: string, value: string) => `<p><span>${name}</span><span>${value}</span></p>`;

const percentRow = ({ percent }: { percent?: Text }, strings: ChartStrings) =>
  isGiven(percent) ? row(escapeHtml(strings.translate('tooltip.percent')), `${escapeHtml(percent)}%`) : '';

const status = ({ msg }: { msg?: Text }) =>
  isGiven(msg) ? `<div class="tooltip-status"><em>${escapeHtml(msg)}</em></div>` : '';
