import { StaticView } from '../../ui/static-view';
import { buildDocument } from './build-document';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'html-edit': typeof HtmlPreviewView;
  }
}

const STYLES = 'body { font-family: sans-serif; margin: 16px } img { height: auto; max-width: 100% }';

/**
 * Shows the HTML of a record on a full screen. It can come from strangers, as in received emails, so it is in a frame
 * that runs no scripts and can't access the app.
 */
export class HtmlPreviewView extends StaticView {
  override _stringType = 'html-edit';
  override className = 'view__edit';

  get page(): string {
    return buildDocument(String(this.context.get('html') ?? ''), STYLES);
  }
}
