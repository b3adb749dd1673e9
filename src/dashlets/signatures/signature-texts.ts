import { app } from '../../framework/app';

const MODULE = 'DocuSignEnvelopes';

export function getText(label: string, values?: Record<string, unknown>): string {
  return app.lang.get(label, MODULE, values);
}

/** Shows a message about signatures. The text is a label key or comes from the server. */
export function notify(text: string, level: 'error' | 'warning' = 'error'): void {
  app.alert.show('docusign_error', {
    level,
    messages: getText(text),
    autoClose: true,
    closeable: true,
    forceUpdate: true,
  });
}
