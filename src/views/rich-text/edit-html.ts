import { app } from '../../framework/app';
import { Context } from '../../framework/records/context';
import { HtmlEditorView } from './html-editor-view';

export interface EditedText {
  html: string;
  /** The styles that come before the text's own styles. */
  resetCSS: string;
  title: string;
}

/** Lets the user edit formatted text on a separate screen. Returns null when the text hasn't changed. */
export function editHtml({ title, ...text }: EditedText): Promise<string | null> {
  const [editor] = app.controller.loadScreen({
    view: app.componentRegistry.getViewClass('html-editor') ?? HtmlEditorView,
    context: new Context(text),
    isDynamic: true,
    fullScreen: true,
    headerConfig: { title, save: true, cancel: true },
  });
  return new Promise((resolve) => {
    if (!(editor instanceof HtmlEditorView)) return resolve(null);
    editor.on('view:dispose', () => resolve(null));
    editor.onHeaderSaveClick = () => {
      resolve(editor.hasUnsavedChanges() ? editor.getHtml() : null);
      app.controller.disposeDynamic();
      return true;
    };
  });
}
