import { app } from '../../framework/app';
import { lookUp } from '../../framework/metadata/look-up';

/** Sets the root font size by its name in the configuration. All other sizes are relative to it. */
export function setFontSize(name?: string): void {
  const { fontSizes, defaultFontSize } = app.config.ui;
  const size = lookUp<number>(fontSizes, name ?? '') ?? fontSizes[defaultFontSize];
  document.documentElement.style.fontSize = `${size}px`;
}
