import { explainFailure } from '../../app/errors/take-failure-text';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';
import { awaitCreation } from '../../offline/requests/failures';
import { buildAddress } from './docusign';
import { getText, notify } from './signature-texts';

/** The server's response to an action on an envelope. */
export interface EnvelopeAnswer {
  hasFailed: boolean;
  message: string;
  [member: string]: unknown;
}

export function readEnvelopeAnswer(answer: unknown): EnvelopeAnswer {
  const { message, ...members } = membersOf(answer);
  return { ...members, hasFailed: !answer || members.status === 'error', message: String(message ?? '') };
}

interface EnvelopeTexts {
  success?: string;
  /** Replaces the server's message where that would say too little. */
  failure?: string;
  /** Where the user finds what the action creates. */
  place?: string;
}

/** Runs an action on an envelope on the server and shows the result. Returns nothing after a failure. */
export async function changeEnvelope(
  endpoint: string,
  data: object,
  { success, failure, place = '' }: EnvelopeTexts = {},
): Promise<EnvelopeAnswer | undefined> {
  let message = '';
  let isLasting = false;
  try {
    const running = app.data.syncAsync({
      loader: { method: 'create', url: buildAddress(endpoint), data },
      alerts: {
        // Keep the success message visible while the screen reloads.
        method: success ? 'update' : 'read',
        loading: 'LBL_LOADING',
        success: (done) => (success && !readEnvelopeAnswer(done).hasFailed ? getText(success) : false),
        // Shown below, together with the failures that the response reports.
        error: () => '',
      },
    });
    const answer = readEnvelopeAnswer(await awaitCreation(place, running));
    if (!answer.hasFailed) return answer;
    message = answer.message;
  } catch (error) {
    if (!(error instanceof HttpError)) throw error;
    message = explainFailure(error);
    isLasting = Boolean(error.mayExistIn);
  }
  notify(failure || message || 'LBL_FAILED', 'error', { isLasting });
  return undefined;
}
