/**
 * Draws the HTML pages for signing in and out, as texts that the callers send. All pages share one
 * frame with the styles inside, so they load no other files.
 */
const STYLE = `
  :root { color-scheme: light dark; font: 17px/1.4 system-ui, sans-serif }
  body { box-sizing: border-box; margin: 0 auto; max-width: 400px; padding: 12vh 28px 28px }
  h1 { font-size: 1.5rem; margin: 0 0 24px }
  form { display: grid; gap: 16px }
  label { display: grid; font-size: 0.9rem; gap: 6px }
  input, button { border: 1px solid #8a949d; border-radius: 10px; font: inherit; min-height: 48px; padding: 0 14px }
  button { background: #0679c8; border: 0; color: #fff; font-weight: 700; margin-top: 8px }
  [role=alert] { color: light-dark(#b3261e, #ff9a92); margin: 0 }`;

/** A page for signing in or out outside of the app. */
export function drawPage(title: string, content: string): string {
  // Title and content are inserted unchanged, so both have to be valid HTML already.
  return `<!doctype html><html lang="en"><meta charset="utf-8"><meta name="viewport" content="width=device-width">
<title>${title}</title><style>${STYLE}</style><h1>${title}</h1>${content}`;
}

/** The page that asks for name and password. `hasFailed` means that the last ones were wrong. */
export function drawSignInPage(title: string, hasFailed: boolean): string {
  const message = hasFailed ? '<p role="alert">The name or the password is wrong.</p>' : '';
  // Without an action, the form is posted to the address that showed it, so one handler can both
  // draw the page and check the input. It has to be multipart, because `readBody` would parse
  // other types as JSON.
  return drawPage(
    title,
    `<form method="post" enctype="multipart/form-data">${message}
<label>Name <input name="name" autocomplete="username" autocapitalize="off" autofocus></label>
<label>Password <input name="password" type="password" autocomplete="current-password"></label>
<button>Sign in</button></form>`,
  );
}
