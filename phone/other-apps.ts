/*
 * Answers the app's calls to other apps with dialogs, and opens web addresses in a real tab.
 * Messages, mails and shared content go through `compose`, which lets the user send or cancel;
 * everything else only gets a notice to close.
 */
import { ask } from './dialogs.ts';
import type { Answers } from './stand-in-phone.ts';

const CANCELLED = 0;
const SENT = 1;

/** The phone's other apps. Nothing is really sent: a dialog shows the data that each app would get. */
export const otherApps: Answers = {
  BrowseURL: {
    // `https:` addresses pass this test too, whereas `tel:` or `mailto:` end in a dialog.
    browse: (url) => (url.startsWith('http') ? openTab(url) : tell('Another app', url)),
  },
  CanOpenApplication: {
    checkURL: () => false,
    openApp: (app) => tell('Phone', `Opens ${app}`),
  },
  EmailComposer: {
    async show(subject, body, recipients, _copies, _blindCopies, _isHtml, attachmentPath) {
      await compose('New mail', [`To: ${recipients}`, subject, body, attachmentPath]);
    },
  },
  ShareSheet: {
    showShareSheet: ({ subject, body, url }) => compose('Share', [subject, body, url]),
  },
  SMSComposer: {
    showSMSComposer: ({ toRecipients = '', body }) => compose('New message', [`To: ${toRecipients}`, body]),
  },
};

export function openTab(url: string): void {
  window.open(url, '_blank', 'noopener');
}

async function tell(title: string, message: string): Promise<void> {
  await ask({ title, message, buttonLabels: ['Close'] });
}

async function compose(
  title: string,
  lines: (string | undefined)[],
): Promise<typeof SENT | typeof CANCELLED> {
  // Drops missing and empty lines, so a mail without an attachment leaves no gap.
  const message = lines.filter(Boolean).join('\n\n');
  const { button } = await ask({ title, message, buttonLabels: ['Cancel', 'Send'] });
  // Buttons count from 1, so "Send" is 2.
  return button === 2 ? SENT : CANCELLED;
}
