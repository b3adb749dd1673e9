import { app } from '../../framework/app';

/** Lets the whole page scroll while a screen needs it, on phones whose keyboard would otherwise cover the input. */
export function updateBodyScroll(isWanted: boolean, isLogin: boolean): void {
  const root = document.documentElement;
  if (!app.isBodyScrollRequired || (!isWanted && !root.classList.contains('bodyScroll'))) return;
  root.classList.toggle('bodyScroll', isWanted);
  root.classList.toggle('loginView', isWanted && isLogin);
  root.scrollTop = 0;
  // After the alerts were fixed to the page, the web view only updates their position when they are inserted again.
  if (!isWanted)
    setTimeout(() => document.querySelector('#tarvo')?.append(...document.querySelectorAll('#alerts')));
}
