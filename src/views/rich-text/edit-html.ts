import { app } from '../../framework/app';
import { Context } from '../../framework/records/context';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { HtmlEditorView } from './html-editor-view';

export interface EditedText {
  html: string;
  /** The styles that come before the text's own styles. */
  resetCSS: string;
  title: string;
  /** The record of the form below. */
  parentModel?: TarvoBean;
  /** The values that the record gets with an edited text. */
  toValues?(html: string): Attributes;
}

/**
 * Lets the user edit formatted text on a separate screen. Passes the changed text to the callback when the screen closes,
 * unless the user discards it.
 */
export function editHtml({ title, toValues, ...text }: EditedText, take: (html: string) => void): void {
  const [editor] = app.controller.loadScreen({
    view: app.componentRegistry.getViewClass('html-editor') ?? HtmlEditorView,
    context: new Context(text),
    isDynamic: true,
    fullScreen: true,
    headerConfig: { title, save: true, cancel: true },
  });
  if (!(editor instanceof HtmlEditorView)) return;
  const { parentModel: record } = text;
  editor.keepChanges = () => take(editor.getHtml());
  editor.describeChanges = () =>
    record && toValues && editor.hasUnsavedChanges()
      ? { record, values: toValues(editor.getHtml()) }
      : undefined;
}
