import editorUrl from 'squire-rte/dist/squire.js?url';

/** The editor has a file of its own: the page's security policy allows no other script in the frame of the text. */
export { editorUrl };

/** Puts the file into the browser's cache, because the server can have another one later. */
export function fetchEditor(): void {
  // If it fails, the editor loads the file itself, and tells the user when it can't.
  fetch(editorUrl).catch(() => {});
}
