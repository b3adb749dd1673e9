import { escapeHtml } from '../../framework/utils';

/** Returns the HTML of a tooltip with labeled values. */
export const describeValues = (values: Record<string, string>): string =>
  Object.entries(values)
    .map(([name, value]) => `<p><span>${escapeHtml(name)}</span><b>${escapeHtml(value)}</b></p>`)
    .join('');
