/*
 * Bundles the preview and the editor with their templates and styles into one area, and is the
 * entry through which other code gets the helper functions. Starting the area also fetches the
 * editor's file in advance.
 */
import type { Area } from '../../ui/areas/area';
import { fetchEditor } from './editor-file';
import { HtmlEditorView } from './html-editor-view';
import { HtmlPreviewView } from './html-preview-view';
import './html-edit.css';
import './html-editor.css';

export { buildFormDocument } from './build-document';
export { cleanHtml } from './clean-html';
export { editHtml } from './edit-html';

const richText: Area = {
  views: [
    { baseType: 'html-edit', cmp: HtmlPreviewView },
    { baseType: 'html-editor', cmp: HtmlEditorView },
  ],
  templates: import.meta.glob('./*.hbs', { eager: true, import: 'default' }),
  start: fetchEditor,
};
export default richText;
