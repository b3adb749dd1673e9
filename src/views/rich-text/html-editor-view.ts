import $ from 'jquery';
import type Squire from 'squire-rte';
import squireUrl from 'squire-rte/dist/squire.js?url';
import type { LeaveQuestion } from '../../app/screens/leave-check';
import type { DomEvents } from '../../framework/components/element-owner';
import { StaticView } from '../../ui/static-view';
import { LeaveGuard } from '../edit/leave-guard';
import { buildEditorDocument } from './build-document';
import { cleanHtml } from './clean-html';
import { editorTools } from './editor-tools';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'html-editor': typeof HtmlEditorView;
  }
}

interface EditorWindow extends Window {
  Squire?: typeof Squire;
}

/**
 * Edits formatted text. The text and the editor are in a separate document, so that the text's styles don't affect
 * the app, and the editor can't change anything else.
 */
export class HtmlEditorView extends StaticView {
  override _stringType = 'html-editor';
  override className = 'html-editor';
  readonly tools = editorTools;
  readonly #leaveGuard = new LeaveGuard(this);
  #editor?: Squire;
  /** The text's own style sheets. The editor would remove them. */
  #styles = '';
  /** The editor's output for the unchanged text. */
  #unchanged = '';

  override events(own?: DomEvents): DomEvents {
    return super.events({
      // Keep the focus and the selection in the text.
      'pointerdown .html-editor__tools': (event) => event.preventDefault(),
      'click .html-editor__tools > button': this.onToolClick,
      ...own,
    });
  }

  get #givenHtml(): string {
    return String(this.context.get('html') ?? '');
  }

  override onAfterRender(): void {
    super.onAfterRender();
    const [frame] = this.$('.html-editor__text');
    if (!(frame instanceof HTMLIFrameElement)) return;
    frame.onload = () => this.#start(frame);
    frame.srcdoc = buildEditorDocument(
      this.#givenHtml,
      String(this.context.get('resetCSS') ?? ''),
      squireUrl,
    );
  }

  #start({ contentWindow, contentDocument }: HTMLIFrameElement): void {
    const { Squire: Editor }: EditorWindow = contentWindow ?? window;
    if (!Editor || !contentDocument) return;
    const { styles, body } = cleanHtml(this.#givenHtml);
    // Foreign markup can make a link non-editable. A tap would then open it and replace the text.
    $(contentDocument).on('click', 'a, area', (event) => event.preventDefault());
    contentDocument.head.insertAdjacentHTML('beforeend', styles);
    this.#styles = styles;
    this.#editor = new Editor(contentDocument.body, {
      sanitizeToDOMFragment: (html) =>
        contentDocument.createRange().createContextualFragment(cleanHtml(html).body),
    });
    this.#editor.setHTML(body);
    this.#unchanged = this.#editor.getHTML();
    this.#editor.addEventListener('pathChange', () => this.#showFormats());
    this.#editor.focus();
    $(contentDocument.documentElement).on('click', ({ target, currentTarget }) => {
      if (target === currentTarget) this.#continueMessage(contentDocument);
    });
  }

  /** A tap below an e-mail continues the user's message. The browser would put the cursor into the signature. */
  #continueMessage(page: Document): void {
    const next = page.querySelector('body > .signature, body > #replycontent');
    if (!next?.previousElementSibling) return;
    const end = page.createRange();
    end.selectNodeContents(next.previousElementSibling);
    end.collapse();
    this.#editor?.setSelection(end);
  }

  onToolClick({ currentTarget }: JQuery.TriggeredEvent): void {
    const tool = this.tools.find(({ name }) => name === currentTarget.dataset.tool);
    if (!tool || !this.#editor) return;
    if (tool.tag && this.#editor.hasFormat(tool.tag)) tool.remove?.(this.#editor);
    else tool.add(this.#editor);
    this.#showFormats();
  }

  #showFormats(): void {
    for (const { name, tag } of this.tools) {
      if (!tag) continue;
      this.$(`[data-tool="${name}"]`).attr('aria-pressed', String(this.#editor?.hasFormat(tag)));
    }
  }

  /** Set by the code that opens the editor. */
  onHeaderSaveClick?(): boolean;

  /** The current text. */
  getHtml(): string {
    return this.#styles + (this.#editor?.getHTML() ?? '');
  }

  hasUnsavedChanges(): boolean {
    return this.#editor !== undefined && this.#editor.getHTML() !== this.#unchanged;
  }

  discardChanges(): void {
    this.#unchanged = this.#editor?.getHTML() ?? '';
  }

  onBeforeLeave(question: LeaveQuestion): void {
    this.#leaveGuard.answer(question);
  }

  protected override _dispose(): void {
    this.#leaveGuard.end();
    this.#editor?.destroy();
    super._dispose();
  }
}
