import { afterEach, expect, it, vi } from 'vitest';
import { holdForTooltip } from './hold-for-tooltip';

afterEach(() => vi.restoreAllMocks());

it.each([
  ['a chart that has just appeared', [], false],
  ['a chart that was swiped aside and is back', ['touchstart', 'touchcancel'], false],
  ['a part that was tapped before', ['touchstart', 'touchend', 'click'], false],
  ['a part that is tapped now', ['touchstart', 'touchend'], true],
])('on touch screens, a hover over %s', (_name, events, isShown) => {
  vi.spyOn(window, 'matchMedia').mockReturnValue({ matches: true } as MediaQueryList);
  document.body.innerHTML = '<div><i class="fv-slice"></i></div>';
  const [chart, part] = document.querySelectorAll<HTMLElement>('div, i');
  const onHover = vi.fn();
  part?.addEventListener('mouseover', onHover);
  if (chart) holdForTooltip(chart);
  for (const name of [...events, 'mouseover'])
    part?.dispatchEvent(Object.assign(new Event(name, { bubbles: true }), { touches: [] }));
  expect(onHover).toHaveBeenCalledTimes(isShown ? 1 : 0);
});
