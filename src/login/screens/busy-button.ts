import { app } from '../../framework/app';
import { render } from '../../framework/components/template-registry';

/** Shows a spinner in a button. Returns a function that restores its text. */
export function showBusy($button: JQuery): () => void {
  const text = $button.text();
  const spinner = render(app.template.get('spinner') ?? app.template.empty, {});
  $button
    .attr('aria-busy', 'true')
    .html(spinner)
    .append(` ${app.lang.get('LBL_LOADING')}`);
  return () => $button.removeAttr('aria-busy').text(text);
}
