import { explainFailure } from '../../app/errors/take-failure-text';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';
import { letServerCreate } from '../../views/actions/let-server-create';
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
  /** The module in which the action creates a record. */
  created?: string;
}

/** Runs an action on an envelope on the server and shows the result. Returns nothing after a failure. */
export async function changeEnvelope(
  endpoint: string,
  data: object,
  { success, failure, created }: EnvelopeTexts = {},
): Promise<EnvelopeAnswer | undefined> {
  const send = async () =>
    readEnvelopeAnswer(
      await app.data.syncAsync({
        loader: { method: 'create', url: buildAddress(endpoint), data },
        alerts: {
          // Keep the success message visible while the screen reloads.
          method: success ? 'update' : 'read',
          loading: 'LBL_LOADING',
          success: (done) => (success && !readEnvelopeAnswer(done).hasFailed ? getText(success) : false),
          // Shown below, together with the failures that the response reports.
          error: () => '',
        },
      }),
    );
  let message = '';
  try {
    const name = `${endpoint} ${JSON.stringify(data)}`;
    const answer = await (created ? letServerCreate({ module: created, name, send }) : send());
    if (!answer?.hasFailed) return answer;
    message = answer.message;
  } catch (error) {
    if (!(error instanceof HttpError)) throw error;
    message = explainFailure(error);
  }
  notify(failure || message || 'LBL_FAILED');
  return undefined;
}
