import { app } from '../../framework/app';

const RIGHT_TO_LEFT = ['ar_SA', 'he_IL'];

/** Sets the text direction for the user's language. Closes the main menu, which would be on the wrong side. */
export function setHTMLDirection(): void {
  const language = app.user.getLanguage() ?? '';
  const isRightToLeft = app.config.ui.rtl || RIGHT_TO_LEFT.includes(language);
  // Screen readers and hyphenation depend on the language.
  document.documentElement.lang = language.slice(0, 2) || 'en';
  document.documentElement.classList.toggle('rtl', isRightToLeft);
  app.lang.direction = isRightToLeft ? 'rtl' : 'ltr';
  app.tarvo.mainMenu?.toggleMenu(false, true);
}
