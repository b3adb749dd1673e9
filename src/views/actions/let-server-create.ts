import { compact } from 'lodash-es';
import { explainFailure } from '../../app/errors/take-failure-text';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { isUnclear } from '../../offline/requests/failures';
import { KeptData } from '../drafts/kept-data';

/** Where the user finds the result: in the lists of a module, or in another place. */
type Whereabouts = { module: string; place?: undefined } | { module?: undefined; place: string };

type Creation<Answer> = Whereabouts & {
  /** The same for all requests that would create the same. The phone notes it until the answer is there. */
  name: string;
  /** Doesn't tell the user when the request fails. */
  send(): Promise<Answer>;
};

const ALERT = 'creation';

/**
 * Lets the server create something that a second request would create again, such as a letter. Returns nothing if that fails, and
 * the user knows why. If the server may have done it nevertheless, they also know where to look before they try again: the answer
 * was lost, or the phone has closed the app before it came.
 */
export async function letServerCreate<Answer>(creation: Creation<Answer>): Promise<Answer | undefined> {
  const { name, module, send } = creation;
  const place = creation.place ?? app.lang.getModuleName(creation.module, { plural: true });
  const note = new KeptData<true>(name);
  app.alert.dismiss(ALERT);
  try {
    if (note.get()) {
      tell(app.lang.get('LBL_MOBILE_MERGE_UNANSWERED'), place);
      return undefined;
    }
    await note.keep(true);
    return await send();
  } catch (error) {
    if (!(error instanceof HttpError)) throw error;
    tell(explainFailure(error), isUnclear(error) ? place : undefined);
    return undefined;
  } finally {
    note.end();
    // Also without an answer, because the user looks there.
    if (module) app.controller.layoutManager.noteChange({ module });
  }
}

function tell(reason: string, place?: string): void {
  const advice = place && app.lang.get('LBL_MOBILE_MAY_EXIST', undefined, { place });
  const messages = compact([reason, advice]).join(' ');
  // After the end of the session, for example, the user is told on another screen.
  if (messages) app.alert.show(ALERT, { level: 'error', messages, autoClose: !place, closeable: true });
}
