import './test-fonts';
import type { ChartData } from './base/chart-data';
import './test-fonts';
import { drawOn } from './base/draw-on';
import type { Drawable } from './base/selections';

/** Draws a chart on a test page in the same way as its callers do. */
export function drawOnPage<Data = ChartData>(
  chart: (elements: Drawable<SVGSVGElement, Data>) => void,
  data: Data,
  { width = 360, height = 360 } = {},
): SVGSVGElement {
  // The app's normal size of letters, which charts follow.
  document.documentElement.style.fontSize = '14px';
  const place = document.createElement('div');
  place.className = 'fv-chart';
  place.style.cssText = `width: ${width}px; height: ${height}px`;
  const element = document.createElementNS('http://www.w3.org/2000/svg', 'svg');
  element.classList.add('fravel');
  place.append(element);
  document.body.replaceChildren(place);
  drawOn(element, chart, data);
  return element;
}

/** Returns the texts of all matching elements. */
export const getTexts = (root: ParentNode, selector: string) =>
  Array.from(root.querySelectorAll(selector), ({ textContent }) => textContent);
