import { app } from '../../framework/app';

const RIGHT_TO_LEFT = ['ar_SA', 'he_IL'];

/** Lets the page run in the direction of the user's language. The main menu would be on the wrong side: it closes. */
export function setHTMLDirection(): void {
  const language = app.user.getLanguage() ?? '';
  const isRightToLeft = app.config.ui.rtl || RIGHT_TO_LEFT.includes(language);
  // Texts are read aloud, and broken into lines, by the rules of their language.
  document.documentElement.lang = language.slice(0, 2) || 'en';
  document.documentElement.classList.toggle('rtl', isRightToLeft);
  app.lang.direction = isRightToLeft ? 'rtl' : 'ltr';
  app.tarvo.mainMenu?.toggleMenu(false, true);
}
