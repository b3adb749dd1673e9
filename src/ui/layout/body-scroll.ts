import { app } from '../../framework/app';

/**
 * Lets the page scroll as a whole while a screen is on show that asks for it, on phones whose keyboard would
 * cover the input otherwise.
 */
export function updateBodyScroll(isWanted: boolean, isLogin: boolean): void {
  const root = document.documentElement;
  if (!app.isBodyScrollRequired || (!isWanted && !root.classList.contains('bodyScroll'))) return;
  root.classList.toggle('bodyScroll', isWanted);
  root.classList.toggle('loginView', isWanted && isLogin);
  root.scrollTop = 0;
  // Where alerts were fixed to the page, the web view only finds their new place when they are put in anew.
  if (!isWanted)
    setTimeout(() => document.querySelector('#tarvo')?.append(...document.querySelectorAll('#alerts')));
}
