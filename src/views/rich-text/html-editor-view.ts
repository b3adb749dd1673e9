/*
 * Runs the Squire editor inside a frame and connects it with the buttons, the form's record and
 * the check before leaving. Rendering fills the frame with an empty document that loads the
 * editor's script; when that has loaded, the cleaned text goes in and the listeners start. From
 * then on the editor holds the current text, and its first output serves as the measure for
 * changes. Style sheets take a separate way around the editor and rejoin the text on output.
 * Whoever opens the view supplies the callbacks that receive the result.
 */
import $ from 'jquery';
import type Squire from 'squire-rte';
import type { LeaveQuestion } from '../../app/screens/leave-check';
import { toggleKeyboardOverlayFix } from '../../app/utils/keyboard-overlay-fix';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { explainMissingFile } from '../../framework/utils/app-files';
import { membersOf } from '../../framework/utils/members';
import { StaticView } from '../../ui/static-view';
import type { TarvoViewOptions } from '../../ui/tarvo-view';
import type { ComingChange } from '../drafts/as-if-entered';
import { LeaveGuard } from '../drafts/leave-guard';
import { buildEditorDocument } from './build-document';
import { cleanHtml } from './clean-html';
import { editorUrl } from './editor-file';
import { editorTools } from './editor-tools';
import { saveUndoState } from './save-undo-state';
import { continueText, isBelowMessage, keepFormatsOff, showCursor } from './text-cursor';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'html-editor': typeof HtmlEditorView;
  }
}

interface EditorWindow extends Window {
  /**
   * The script sets this in the frame's own window. It stays undefined if the file couldn't be
   * loaded.
   */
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
  readonly isAboveForm = true;
  readonly #leaveGuard = new LeaveGuard(this);
  #editor?: Squire;
  /** The text's own style sheets. The editor would remove them. */
  #styles = '';
  /** The editor's output for the unchanged text. */
  #unchanged = '';

  override events(own?: DomEvents): DomEvents {
    // The caller's handlers come last, so one with the same key replaces the handler here.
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

  override initialize(options: TarvoViewOptions): void {
    super.initialize(options);
    this.#leaveGuard.start();
    // Stays on until _dispose turns it off.
    toggleKeyboardOverlayFix({ isEnabled: true, inputSelector: '.html-editor' });
  }

  override onAfterRender(): void {
    super.onAfterRender();
    const [frame] = this.$('.html-editor__text');
    if (!(frame instanceof HTMLIFrameElement)) return;
    // The load event waits for the script in the document's head, so by then Squire is either
    // there or has failed to load.
    frame.onload = () => this.#start(frame);
    frame.srcdoc = buildEditorDocument(String(this.context.get('resetCSS') ?? ''), editorUrl);
  }

  #start({ contentWindow, contentDocument }: HTMLIFrameElement): void {
    const { Squire: Editor }: EditorWindow = contentWindow ?? window;
    if (!contentDocument) return;
    if (!Editor) {
      this.#giveUp();
      return;
    }
    const { styles, body } = cleanHtml(this.#givenHtml);
    // Foreign markup can make a link non-editable. A tap would then open it and replace the text.
    $(contentDocument).on('click', 'a, area', (event) => event.preventDefault());
    // Behind the styles from resetCSS, so that the text's own rules win where both are equally
    // specific.
    contentDocument.head.insertAdjacentHTML('beforeend', styles);
    this.#styles = styles;
    this.#editor = new Editor(contentDocument.body, {
      // Squire calls this for the HTML it is given, in setHTML as well as on pasting. Only the
      // body is used, so pasted text brings no style sheets along.
      sanitizeToDOMFragment: (html) =>
        contentDocument.createRange().createContextualFragment(cleanHtml(html).body),
    });
    keepFormatsOff(this.#editor);
    this.#editor.setHTML(body);
    // Squire rewrites markup, for example by wrapping bare text in a block. A comparison with the
    // given HTML would therefore report changes that nobody made.
    this.#unchanged = this.#editor.getHTML();
    this.#editor.addEventListener('pathChange', () => this.#showFormats());
    this.#followWriting(this.#editor, contentDocument);
    continueText(this.#editor);
    this.#editor.focus();
  }

  /** The editor's file is missing, so the text stays as it is. */
  async #giveUp(): Promise<void> {
    const { message } = await explainMissingFile();
    // The user can have left during the wait, and then there is nothing to close or explain.
    if (this.disposed) return;
    app.controller.disposeDynamic();
    await app.dialogs.showAlert(app.lang.get(message), { title: app.lang.get('ERR_GENERIC_TITLE') });
  }

  #followWriting(editor: Squire, page: Document): void {
    page.addEventListener('click', (event) => {
      if (!isBelowMessage(editor, event)) return;
      continueText(editor);
      showCursor(editor);
    });
    // A phone's keyboard replaces text while it composes, so the state before the word has to be
    // saved at its start for undo to return to it.
    page.addEventListener('compositionstart', () => saveUndoState(editor));
    page.addEventListener('beforeinput', ({ isComposing }) => {
      // Covers text that replaces a selection without composition, such as a suggestion: with
      // 'leaks' selected and 'works' inserted, undo brings back 'leaks'. During composition, the
      // listener above has already saved.
      if (!isComposing && !editor.getSelection().collapsed) saveUndoState(editor);
    });
    editor.addEventListener('undoStateChange', (event) => {
      // With nothing left to undo, the text is as it was on opening, so the cursor goes where it
      // was then.
      if ('detail' in event && !membersOf(event.detail).canUndo) continueText(editor);
    });
    editor.addEventListener('input', () => showCursor(editor));
    // The phone's keyboard leaves less space.
    page.defaultView?.addEventListener('resize', () => showCursor(editor));
  }

  onToolClick({ currentTarget }: JQuery.TriggeredEvent): void {
    const tool = this.tools.find(({ name }) => name === currentTarget.dataset.tool);
    if (!tool || !this.#editor) return;
    // In bold text, hasFormat('B') is true and the tap calls removeBold; elsewhere it calls bold.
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

  /** The changed text is kept when the editor closes. */
  onHeaderSaveClick(): boolean {
    app.controller.disposeDynamic();
    return true;
  }

  /** Set by the code that opens the editor. */
  keepChanges?(): void;
  /**
   * Gives undefined unless there are unsaved changes, a record and a way to turn the text into its
   * values.
   */
  describeChanges?(): ComingChange | undefined;

  /** The current text. */
  getHtml(): string {
    // Puts the style sheets back in front of the text. Before the editor has started, the result
    // is empty and says nothing about the given text.
    return this.#styles + (this.#editor?.getHTML() ?? '');
  }

  hasUnsavedChanges(): boolean {
    // Without a started editor nothing can have changed, so the empty result of getHtml never
    // counts as a change.
    return this.#editor !== undefined && this.#editor.getHTML() !== this.#unchanged;
  }

  /**
   * Leaves the text in the editor as it is and only makes it the new measure, so hasUnsavedChanges
   * is false until the next edit.
   */
  discardChanges(): void {
    this.#unchanged = this.#editor?.getHTML() ?? '';
  }

  onBeforeLeave(question: LeaveQuestion): void {
    this.#leaveGuard.answer(question);
  }

  protected override _dispose(): void {
    toggleKeyboardOverlayFix({ isEnabled: false });
    this.#leaveGuard.end();
    // The editor is undefined if its file was missing or the view closed before the frame had
    // loaded.
    this.#editor?.destroy();
    super._dispose();
  }
}
