import type { Subpanel } from '../../framework/metadata/metadata-types';

/** The user's own order of what belongs to a record, for each module. */
export const relatedModulesOrder = {
  /** The links in their order; nothing when the user hasn't changed it. */
  getItems(_module: string): string[] | undefined {
    return undefined;
  },

  saveItems(_entries: Pick<Subpanel, 'context'>[], _module: string): void {},
};
