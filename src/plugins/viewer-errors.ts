import { createRefusal, HttpError } from '../framework/api/http-error';
import { app } from '../framework/app';
import { membersOf } from '../framework/utils/members';

interface Reaction {
  /** The key of the text for the user. */
  label?: string;
  /** The phone's browser may be able to show the document. */
  opensPage?: boolean;
}

const DOWNLOAD_FAILED = 5;

const REACTIONS: Record<number, Reaction> = {
  3: { opensPage: true },
  4: { label: 'ERR_MOBILE_CONNECTION_FAILED' },
  [DOWNLOAD_FAILED]: { label: 'ERR_MOBILE_FILE_DOWNLOAD_FAILED', opensPage: true },
};

/** Tells the user why a document can't be shown. Returns whether to try the browser instead. */
export function reportViewerError(error: unknown): boolean {
  const { errorCode, httpErrorCode } = membersOf(error);
  // The tokens were valid when the download started, so a 401 is about the file and not about the sign-in.
  const isRefused = errorCode === 1 && httpErrorCode === 401;
  if (errorCode === 1 && !isRefused) {
    const status = Number(httpErrorCode);
    // The phone only passes on the status.
    const failure = status ? createRefusal(status) : new HttpError({});
    app.error.handleHttpError(failure, undefined, { forceAlert: true });
  }
  const { label, opensPage = false } = REACTIONS[isRefused ? DOWNLOAD_FAILED : Number(errorCode)] ?? {};
  if (label) app.alert.show('fileviewer', { level: 'error', messages: app.lang.get(label), autoClose: true });
  return opensPage;
}
