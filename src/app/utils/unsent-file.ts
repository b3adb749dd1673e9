import { app } from '../../framework/app';
import { nameInSentence } from './names-in-sentences';

/**
 * Finds a document whose latest file only the phone has, because the change waits or was refused, and returns its name. The
 * server would use the former file, or doesn't know the document yet.
 */
export async function findUnsentDocument(ids: string[]): Promise<string | undefined> {
  const storage = app.offline?.storage;
  const [id] = (await storage?.log.findUnsent(ids, 'filename')) ?? [];
  if (!id) return undefined;
  return nameInSentence(app.data.createBean('Documents', await storage?.records.read('Documents', id)));
}
