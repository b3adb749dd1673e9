import { builtInLabels, keptLabels } from '../../../strings/built-in-labels';
import { app } from '../../app';
import { createBaseMetadata } from '../base/base-metadata';
import { mergeMetadata } from '../merge-metadata';
import type { Metadata, ServerInfo } from '../metadata-types';
import { createReduction } from './create-reduction';
import { dropOddEntries } from './drop-odd-entries';
import { prepareMetadata } from './prepare-metadata';
import { reduceMetadata } from './reduce-metadata';
import { dropSupersededModules } from './superseded-modules';
import { tidyValues } from './tidy-values';

/** What the metadata manager does with new metadata before it stores it. */
const reducer = {
  tidy(metadata: Metadata): void {
    tidyValues(metadata);
    dropOddEntries(metadata);
  },
  prepare: prepareMetadata,
  dropSupersededModules,
  reduce(metadata: Metadata, server: ServerInfo, isFromServer: boolean): void {
    reduceMetadata(createReduction(metadata, server), isFromServer);
  },
};

export type MetadataReducer = typeof reducer;

/**
 * The app's own metadata and texts, and the code that stores a server's. The app needs them to sync, and to start without
 * stored metadata.
 */
const newMetadata = {
  start() {
    app.metadata.reducer = reducer;
    // Labels in the phone's language and what extensions have added are there already.
    app.augment('baseMetadata', mergeMetadata(createBaseMetadata(builtInLabels), app.baseMetadata));
    app._app_strings.push(...keptLabels.app_strings);
    app._app_list_strings.push(...keptLabels.app_list_strings);
    app._mod_strings.push(...keptLabels.mod_strings);
  },
};
export default newMetadata;
