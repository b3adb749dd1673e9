import { HttpError } from '../framework/api/http-error';
import { app } from '../framework/app';
import { membersOf } from '../framework/utils/members';

interface Reaction {
  /** Key of the text that the user reads. */
  label?: string;
  /** The phone's browser may know what the viewer doesn't. */
  opensPage?: boolean;
}

const DOWNLOAD_FAILED = 5;

const REACTIONS: Record<number, Reaction> = {
  3: { opensPage: true },
  4: { label: 'ERR_MOBILE_CONNECTION_FAILED' },
  [DOWNLOAD_FAILED]: { label: 'ERR_MOBILE_FILE_DOWNLOAD_FAILED', opensPage: true },
};

/** Tells the user why a document isn't shown. Gives whether another program should have a try. */
export function reportViewerError(error: unknown): boolean {
  const { errorCode, httpErrorCode } = membersOf(error);
  // The tokens were valid when the download began: a refusal speaks of the file, not of the sign-in.
  const isRefused = errorCode === 1 && httpErrorCode === 401;
  if (errorCode === 1 && !isRefused) {
    app.error.handleHttpError(new HttpError({ xhr: { status: Number(httpErrorCode ?? 0) } }));
  }
  const { label, opensPage = false } = REACTIONS[isRefused ? DOWNLOAD_FAILED : Number(errorCode)] ?? {};
  if (label) app.alert.show('fileviewer', { level: 'error', messages: app.lang.get(label), autoClose: true });
  return opensPage;
}
