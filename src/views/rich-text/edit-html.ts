import { app } from '../../framework/app';
import { Context } from '../../framework/records/context';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { HtmlEditorView } from './html-editor-view';

export interface EditedText {
  html: string;
  /** The styles that come before the text's own styles. */
  resetCSS: string;
  title: string;
  /** The record of the form below. */
  parentModel?: TarvoBean;
}

/**
 * Lets the user edit formatted text on a separate screen. Passes the changed text to the callback when the screen closes,
 * unless the user discards it.
 */
export function editHtml({ title, ...text }: EditedText, take: (html: string) => void): void {
  const [editor] = app.controller.loadScreen({
    view: app.componentRegistry.getViewClass('html-editor') ?? HtmlEditorView,
    context: new Context(text),
    isDynamic: true,
    fullScreen: true,
    headerConfig: { title, save: true, cancel: true },
  });
  if (editor instanceof HtmlEditorView) editor.keepChanges = () => take(editor.getHtml());
}
