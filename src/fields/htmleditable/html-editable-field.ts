import { getReadableText } from '../../app/utils/readable-text';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { FieldOptions } from '../../framework/components/field';
import { Context } from '../../framework/records/context';
import type { Attributes } from '../../framework/records/model';
import { toHtml } from '../../framework/utils/text';
import { getCurrentField } from '../base/current-field';
import type { ListText } from '../list-text';
import { TextareaField } from '../textarea/textarea-field';
import { showEmbeddedFiles, storeEmbeddedFiles } from './embedded-files';
import { getResetCSS } from './reset-css';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    htmleditable: typeof HtmlEditableField;
  }
}

/** Marks the start of the user's own text in an e-mail that quotes another one. */
const NEW_MESSAGE = '<div id=new_message><br></div>';

/** Formatted text with pictures. Some of it comes from strangers, so it is only shown in separate documents. */
export class HtmlEditableField extends TextareaField {
  static override listText?: ListText = () => '';

  isEditingEnabled = false;

  override events(own?: DomEvents): DomEvents {
    return super.events({ 'click .field-detail--textarea': this.onClick, ...own });
  }

  override initialize(options: FieldOptions): void {
    super.initialize(options);
    const isAllowed = this.model.hasEditAccess() && app.acl.hasAccessToModel('edit', this.model, this.name);
    this.isEditingEnabled = this.isEdit && isAllowed;
    // The preview is a document of its own, which the app's styles don't reach.
    this.listenTo(app.events, 'app:theme:changed', this.onAfterShow);
  }

  /** The field can be locked after it was created. */
  get #canEdit(): boolean {
    return this.isEditingEnabled && !this.isDisabled();
  }

  /** What a screen reader reads instead of the preview. */
  get readableText(): string {
    return getReadableText(this.html);
  }

  /** Where the text isn't editable, the page shows its beginning as plain text. */
  override format(value: unknown): unknown {
    return this.#canEdit ? value : this.readableText;
  }

  override onAfterRender(): void {
    if (this.#canEdit) this.appendIframePreview();
    else super.onAfterRender();
  }

  /** The plain text leaves out pictures and other content without words. */
  protected override hasMore(text: Element): boolean {
    return super.hasMore(text) || /<(img|a|table)\b/i.test(this.html);
  }

  onAfterShow(): void {
    if (this.#canEdit) this.appendIframePreview();
  }

  /** An e-mail that was sent as plain text has no other. */
  get html(): string {
    const value = this.model.get(this.name) || (this.#isMail && toHtml(this.model.get('description')));
    return String(value || '');
  }

  get #isMail(): boolean {
    return this.name === 'description_html' && this.model.module === 'Emails';
  }

  fixEmbeddedFilesUrl(): string {
    return showEmbeddedFiles(this.html);
  }

  restoreEmbeddedFilesUrl(html = ''): string {
    return storeEmbeddedFiles(html);
  }

  getResetCSS(options?: Parameters<typeof getResetCSS>[0]): string {
    return getResetCSS(options);
  }

  async appendIframePreview(): Promise<void> {
    const richText = await app.areas.load('richText').catch(() => undefined);
    const [frame] = this.$(`.iframe--${CSS.escape(this.name)}`);
    if (!richText || this.disposed || !(frame instanceof HTMLIFrameElement)) return;
    const css = this.getResetCSS({ bodyOverflow: 'hidden', bodyBackground: 'transparent' });
    frame.srcdoc = richText.buildFormDocument(this.fixEmbeddedFilesUrl(), css);
  }

  override onClick(): Promise<void> {
    return this.#canEdit ? this.openEditor() : this.openHtmlPreview();
  }

  async openHtmlPreview(): Promise<void> {
    const view = await app.areas.loadViewForUser('html-edit');
    if (!view || this.disposed) return;
    const title = this.module === 'Emails' ? app.lang.get('LBL_EMAIL_BODY', 'Emails') : this.label;
    app.controller.loadScreen({
      view,
      context: new Context({ html: this.fixEmbeddedFilesUrl() }),
      isDynamic: true,
      headerConfig: { title, cancel: true, cancelLabel: 'LBL_MOBILE_CLOSE' },
    });
  }

  async openEditor(): Promise<void> {
    const richText = await app.areas.loadForUser('richText');
    if (!richText || this.disposed) return;
    const { label: title, model: parentModel } = this;
    const toValues = (html: string) => this.#toValues(html);
    const [html, resetCSS] = [this.fixEmbeddedFilesUrl(), this.getResetCSS()];
    const text = { title, parentModel, html, resetCSS, toValues };
    richText.editHtml(text, (html) => getCurrentField(this)?.takeHtml(html));
  }

  takeHtml(html: string): void {
    this.model.set(this.#toValues(html));
  }

  #toValues(html: string): Attributes {
    return { [this.name]: this.#markNewMessage(this.restoreEmbeddedFilesUrl(html)) };
  }

  #markNewMessage(html: string): string {
    return this.#isMail && !/id=["']?new_message\b/.test(html) ? NEW_MESSAGE + html : html;
  }
}
