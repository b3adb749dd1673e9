import { app } from '../../framework/app';
import { lookUp } from '../../framework/metadata/look-up';

/** Sets the size that all others on the page follow, by its name in the configuration. */
export function setFontSize(name?: string): void {
  const { fontSizes, defaultFontSize } = app.config.ui;
  const size = lookUp<number>(fontSizes, name ?? '') ?? fontSizes[defaultFontSize];
  document.documentElement.style.fontSize = `${size}px`;
}
