import { Events } from 'backbone';

/** Anything that sends and hears events: `on`, `once`, `off`, `trigger`, `listenTo`, `stopListening`. */
export interface Emitter extends Events {}

// biome-ignore lint/suspicious/noUnsafeDeclarationMerging: the members come from the event library's mixin below
export class Emitter {}

Object.assign(Emitter.prototype, Events);
