const ENVELOPE = 'DocuEnvelope';

/** The app for electronic signatures: how the phone finds it, and the address under which it opens an envelope. */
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

/** How to open the envelope of a web address in its app; nothing when the address names none. */
export function findEnvelope(
  url: string,
  platform: keyof typeof SIGNATURE_APPS,
): { test: string; link: string } | undefined {
  const envelope = URL.canParse(url) && new URL(url).searchParams.get(ENVELOPE);
  if (!envelope) return undefined;
  const { test, buildLink } = SIGNATURE_APPS[platform];
  return { test, link: buildLink(encodeURIComponent(envelope)) };
}
