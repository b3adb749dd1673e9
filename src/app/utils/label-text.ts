import { mapValues } from 'lodash-es';
import { app } from '../../framework/app';
import { escapeHtml } from '../../framework/utils';

/** Returns the text of a label that some servers send as HTML, with a link. Only the text of the HTML is used. */
export function getLabelText(label: string, values: Record<string, unknown> = {}): string {
  if (!/[<&]/.test(app.lang.get(label))) return app.lang.get(label, undefined, values);
  const markup = app.lang.get(label, undefined, mapValues(values, escapeHtml));
  return new DOMParser().parseFromString(markup, 'text/html').body.textContent ?? '';
}
