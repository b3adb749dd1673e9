/*
 * Files of the app that load later than its page. They can be out of reach: without a connection, or because the web
 * server has those of another version by now.
 */

/** A file of the app couldn't be loaded. The message is the label of a text that tells the user what helps. */
export class MissingFileError extends Error {
  override name = 'MissingFileError';
  /** The files of this page are gone, or the browser won't request them again. */
  readonly needsNewPage: boolean;

  constructor(needsNewPage: boolean, cause?: unknown) {
    super(needsNewPage ? 'LBL_PART_NEEDS_NEW_PAGE' : 'LBL_PART_NEEDS_CONNECTION', { cause });
    this.needsNewPage = needsNewPage;
  }
}

/**
 * Imports a part of the app. Browsers remember a script that failed to load, and fail immediately the next time. So this
 * requests none without a connection.
 */
export async function importFile<Module>(load: () => Promise<Module>): Promise<Module> {
  if (!(await hasFileServer())) throw new MissingFileError(false);
  return load().catch((error) => {
    throw new MissingFileError(true, error);
  });
}

/** Finds out why a file is missing that the browser has loaded by itself. */
export async function explainMissingFile(cause?: unknown): Promise<MissingFileError> {
  return new MissingFileError(await hasFileServer(), cause);
}

/** Whether the server of the page answers. On a phone all files are local. */
export async function hasFileServer(): Promise<boolean> {
  if (!import.meta.url.startsWith('http')) return true;
  return fetch(import.meta.url, { method: 'HEAD', cache: 'no-store' }).then(
    () => true,
    () => false,
  );
}
