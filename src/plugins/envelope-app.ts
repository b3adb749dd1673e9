import { parseUrl } from '../framework/utils/urls';

const ENVELOPE = 'DocuEnvelope';

/** The app for electronic signatures: how to detect it on the phone, and the address that opens an envelope in it. */
const SIGNATURE_APPS = {
  ios: {
    test: 'docusignit://',
    buildLink: (envelope: string) => `docusignit://DraftResume/envelope/${envelope}`,
  },
  android: {
    test: 'com.docusign.ink',
    buildLink: (envelope: string) =>
      `docusign://deeplink/external/sending/envelope/${envelope}/resume_draft?step=documents`,
  },
};

/**
 * Finds out how to open an envelope's web address in the app. Returns undefined if the address contains no envelope.
 */
export function findEnvelope(
  url: string,
  platform: keyof typeof SIGNATURE_APPS,
): { test: string; link: string } | undefined {
  const envelope = parseUrl(url)?.searchParams.get(ENVELOPE);
  if (!envelope) return undefined;
  const { test, buildLink } = SIGNATURE_APPS[platform];
  return { test, link: buildLink(encodeURIComponent(envelope)) };
}
