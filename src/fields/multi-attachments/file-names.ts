import { app } from '../../framework/app';

/** Copies a file under another name. */
export function renameFile(file: File, name: string): File {
  return new File([file], name, { type: file.type });
}

/** An iPhone gives every photo the same name, so this adds the time. */
export function getDistinctName({ name }: File): string {
  const isPhoto = app.platform.ios && name === 'image.jpg';
  return isPhoto ? `image ${app.date().format('YYYY-MM-DD HH-mm-ss')}.jpg` : name;
}

/** Splits a name at the last dot. A name like ".profile" has no extension. */
export function splitFileName(name: string): [base: string, extension: string] {
  const dot = name.lastIndexOf('.');
  return dot > 0 && dot < name.length - 1 ? [name.slice(0, dot), name.slice(dot)] : [name, ''];
}

/** The user may have entered the extension, too, which the file keeps in any case. */
export function dropExtension(name: string, extension: string): string {
  const hasExtension = extension && name.toLowerCase().endsWith(extension.toLowerCase());
  return hasExtension ? name.slice(0, -extension.length) : name;
}
