import { HttpError } from '../framework/api/http-error';
import { app } from '../framework/app';
import { membersOf } from '../framework/utils/members';

interface Reaction {
  /** Key of the text that the user reads. */
  label?: string;
  /** The phone's browser may know what the viewer doesn't. */
  opensPage?: boolean;
}

const REACTIONS: Record<number, Reaction> = {
  3: { opensPage: true },
  4: { label: 'ERR_MOBILE_CONNECTION_FAILED' },
  5: { label: 'ERR_MOBILE_FILE_DOWNLOAD_FAILED', opensPage: true },
};

/** Tells the user why a document isn't shown. Gives whether another program should have a try. */
export function reportViewerError(error: unknown): boolean {
  const { errorCode, httpErrorCode } = membersOf(error);
  if (errorCode === 1) {
    app.error.handleHttpError(new HttpError({ xhr: { status: Number(httpErrorCode ?? 0) } }));
  }
  const { label, opensPage = false } = REACTIONS[Number(errorCode)] ?? {};
  if (label) app.alert.show('fileviewer', { level: 'error', messages: app.lang.get(label), autoClose: true });
  return opensPage;
}
