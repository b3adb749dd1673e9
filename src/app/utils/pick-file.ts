import { once } from 'lodash-es';
import { app } from '../../framework/app';
import { versionCompare } from '../../framework/utils';
import { noteScreenRequest } from '../../plugins/native-bridge';
import { logError } from '../logger';
import { camera } from './camera';
import { identifyFile } from './identify-file';

export interface FilePickerOptions {
  /** Accepted MIME types, separated by commas. */
  accept?: string;
  isSingleSelection?: boolean;
  /** Receives a function that removes the picker's input. Call it when the calling component closes. */
  cleanUp: (removeInput: () => void) => void;
}

/** Makes an iPhone offer its camera as well. */
export function addCapture(accept: string): string {
  const { ios, version } = app.platform;
  if (!ios || versionCompare(version, '13.0', '<')) return accept;
  return `${accept}${accept.endsWith(';') ? '' : ';'}capture`;
}

/**
 * The camera and the file chooser count as open questions until the user has chosen or canceled. Web views before 113 don't
 * report that the user has canceled, but whoever taps something in the page again has. The second half of a double tap doesn't
 * count, and never arrives as a click.
 */
export function holdWhileChoosing(input: HTMLElement): void {
  const release = once(app.interruptions.hold());
  for (const name of ['change', 'cancel']) input.addEventListener(name, release);
  // The click that opens the chooser is still on its way.
  setTimeout(() => document.addEventListener('click', release, { capture: true, once: true }));
}

/** Lets the user choose files. Returns an empty list if the user cancels. */
export function pickFile({ accept = '', isSingleSelection, cleanUp }: FilePickerOptions): Promise<File[]> {
  if (typeof cleanUp !== 'function') throw new Error('cleanUp function must be specified');
  camera.checkCameraAccess().catch(logError);
  const input = document.createElement('input');
  input.type = 'file';
  input.hidden = true;
  input.accept = addCapture(accept);
  input.multiple = !isSingleSelection;
  document.body.append(input);
  cleanUp(() => input.remove());
  holdWhileChoosing(input);
  noteScreenRequest();
  return new Promise((resolve) => {
    input.onchange = () => {
      const files = Promise.all([...(input.files ?? [])].map(identifyFile));
      resolve(files.finally(app.interruptions.hold()));
    };
    input.oncancel = () => resolve([]);
    triggerFileInputClick(input);
  });
}

export function triggerFileInputClick(input?: HTMLElement): void {
  input?.click();
}
