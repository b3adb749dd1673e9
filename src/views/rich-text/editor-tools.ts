/*
 * Describes the buttons above the text as data, each with its calls on the Squire editor. The view
 * finds a tool by its name, asks the editor whether the selection has the tool's tag, and then
 * calls remove or add.
 */
import type Squire from 'squire-rte';

/** A button above the text. */
export interface EditorTool {
  /**
   * Must equal the data-tool value of the button, which is how a tap finds its tool.
   */
  name: string;
  /** Label key. */
  label: string;
  /** The element that the button's format creates. If the selection is already inside one, a tap removes it. */
  tag?: string;
  /**
   * Tools without a tag, such as undo, have no pressed state, so each tap ends here.
   */
  add: (editor: Squire) => unknown;
  remove?: (editor: Squire) => unknown;
}

export const editorTools: EditorTool[] = [
  {
    name: 'bold',
    label: 'LBL_EDITOR_BOLD',
    tag: 'B',
    add: (editor) => editor.bold(),
    remove: (editor) => editor.removeBold(),
  },
  {
    name: 'italic',
    label: 'LBL_EDITOR_ITALIC',
    tag: 'I',
    add: (editor) => editor.italic(),
    remove: (editor) => editor.removeItalic(),
  },
  {
    name: 'underline',
    label: 'LBL_EDITOR_UNDERLINE',
    tag: 'U',
    add: (editor) => editor.underline(),
    remove: (editor) => editor.removeUnderline(),
  },
  {
    name: 'bullets',
    label: 'LBL_EDITOR_BULLETS',
    tag: 'UL',
    add: (editor) => editor.makeUnorderedList(),
    remove: (editor) => editor.removeList(),
  },
  {
    name: 'numbers',
    label: 'LBL_EDITOR_NUMBERS',
    tag: 'OL',
    add: (editor) => editor.makeOrderedList(),
    remove: (editor) => editor.removeList(),
  },
  { name: 'undo', label: 'LBL_EDITOR_UNDO', add: (editor) => editor.undo() },
  { name: 'redo', label: 'LBL_EDITOR_REDO', add: (editor) => editor.redo() },
];
