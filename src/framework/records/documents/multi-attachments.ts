import { app } from '../../app';
import type { FieldDefinition } from '../../metadata/metadata-types';
import { getLinkNames } from '../link-names';

/** A field with several files. Each file is a record. */
export interface MultiAttachmentField {
  name: string;
  def: FieldDefinition;
  isCollection: boolean;
  isAttachment: true;
  /** The link to the records of the files, if this is a collection-type field. */
  link: string | false;
}

export function getMultiAttachmentFields(module: string): MultiAttachmentField[] {
  const names = app.config.files.knownMultiAttachments[module] ?? [];
  return names.flatMap((name) => {
    const def = app.metadata.getField({ module, name });
    if (!def) return [];
    const isCollection = def.type === 'collection';
    const link = isCollection && (getLinkNames(def.links)[0] ?? 'attachments');
    return { name, def, isCollection, isAttachment: true, link };
  });
}
