interface ResetOptions {
  bodyOverflow?: string;
  bodyBackground?: string;
}

const LIGHT = { ground: '#fff', text: '#000', link: '#0679c8' };
const DARK = { ground: '#2b2d2e', text: '#fff', link: '#69afe5' };

/** Quoted emails, templates and texts from the website often have colours of their own, made for a light page. */
const ONLY_DARK = `
    body * { background: none !important; color: inherit !important; }
    body a { color: ${DARK.link} !important; }`;

/** The base styles for formatted text, which is in its own document and can't use the app's styles. */
export function getResetCSS({ bodyOverflow = 'auto', bodyBackground }: ResetOptions = {}): string {
  const isDark = document.body.classList.contains('theme-dark');
  const { ground, text, link } = isDark ? DARK : LIGHT;
  return `
    html { margin: 0; padding: 0; }
    body {
      background: ${bodyBackground ?? ground};
      color: ${text};
      font-family: "Open Sans", sans-serif;
      margin: 0;
      overflow: ${bodyOverflow};
      overflow-wrap: break-word;
      padding: 0 15px 15px;
    }
    a { color: ${link}; }
    img { height: auto; max-width: 100%; }
    ${isDark ? ONLY_DARK : ''}`;
}
