import type { DomEvents } from '../../framework/components/element-owner';
import { StaticView } from '../../ui/static-view';
import { buildDocument, buildMailDocument, hasForeignPictures } from './build-document';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'html-edit': typeof HtmlPreviewView;
  }
}

const STYLES = 'body { font-family: sans-serif; margin: 16px } img { height: auto; max-width: 100% }';

/**
 * Shows the HTML of a record on a full screen. It can come from strangers, as in received emails, so it is in a frame
 * that runs no scripts and can't access the app. Its context says whether it is an email (`isMail`).
 */
export class HtmlPreviewView extends StaticView {
  override _stringType = 'html-edit';
  override className = 'view__edit';

  /** The user wants to see all pictures of an email. */
  #isOpen = false;

  override events(own?: DomEvents): DomEvents {
    return super.events({ 'click .html-pictures__show': this.showPictures, ...own });
  }

  get #html(): string {
    return String(this.context.get('html') ?? '');
  }

  get #isComplete(): boolean {
    return this.#isOpen || !this.context.get('isMail');
  }

  get page(): string {
    return this.#isComplete ? buildDocument(this.#html, STYLES) : buildMailDocument(this.#html, STYLES);
  }

  get hasHiddenPictures(): boolean {
    return !this.#isComplete && hasForeignPictures(this.#html);
  }

  showPictures(): void {
    this.#isOpen = true;
    this.render();
  }
}
