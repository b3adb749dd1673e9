import { explainFailure } from '../../app/errors/take-failure-text';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';
import { buildAddress } from './docusign';
import { getText, notify } from './signature-texts';

/** What the server says of an envelope that it was to do something with. */
export interface EnvelopeAnswer {
  hasFailed: boolean;
  message: string;
  [member: string]: unknown;
}

export function readEnvelopeAnswer(answer: unknown): EnvelopeAnswer {
  const { message, ...members } = membersOf(answer);
  return { ...members, hasFailed: !answer || members.status === 'error', message: String(message ?? '') };
}

/**
 * Has the server do something with an envelope, and tells the user how it went. Gives nothing after a failure, for
 * which `failure` is the text where the server's own would say too little.
 */
export async function changeEnvelope(
  endpoint: string,
  data: object,
  { success, failure }: { success?: string; failure?: string } = {},
): Promise<EnvelopeAnswer | undefined> {
  let message = '';
  try {
    const received = await app.data.syncAsync({
      loader: { method: 'create', url: buildAddress(endpoint), data },
      alerts: {
        // What was achieved stays to be read while the screen loads again.
        method: success ? 'update' : 'read',
        loading: 'LBL_LOADING',
        success: (done) => (success && !readEnvelopeAnswer(done).hasFailed ? getText(success) : false),
        // Told below, like the failures that come with an answer.
        error: () => '',
      },
    });
    const answer = readEnvelopeAnswer(received);
    if (!answer.hasFailed) return answer;
    message = answer.message;
  } catch (error) {
    if (!(error instanceof HttpError)) throw error;
    message = explainFailure(error);
  }
  notify(failure || message || 'LBL_FAILED');
  return undefined;
}
