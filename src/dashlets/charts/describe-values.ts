import { escapeHtml } from '../../framework/utils';

/** The HTML of a tooltip that names values. */
export const describeValues = (values: Record<string, string>): string =>
  Object.entries(values)
    .map(([name, value]) => `<p><span>${escapeHtml(name)}</span><b>${escapeHtml(value)}</b></p>`)
    .join('');
