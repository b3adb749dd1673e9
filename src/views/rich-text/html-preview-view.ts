import { StaticView } from '../../ui/static-view';
import { buildDocument } from './build-document';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'html-edit': typeof HtmlPreviewView;
  }
}

const STYLES = 'body { font-family: sans-serif; margin: 16px } img { height: auto; max-width: 100% }';

/**
 * Shows the HTML of a record over the whole screen. Some of it was written by strangers, as in received mails: it stands
 * in a frame in which no script runs, and from which the app is out of reach.
 */
export class HtmlPreviewView extends StaticView {
  override _stringType = 'html-edit';
  override className = 'view__edit';

  get page(): string {
    return buildDocument(String(this.context.get('html') ?? ''), STYLES);
  }
}
