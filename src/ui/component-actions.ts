import type { SavedRecord } from '../app/screens/after-save';
import type { RecordAction } from './record-actions/record-action';

/**
 * The actions that a view can request from its screen, with their options. A module that sends an action adds it here
 * by declaration merging.
 */
export interface ComponentActions {
  'header:click': undefined;
  'header:menu:click': undefined;
  'header:save:click': undefined;
  'header:cancel:click': undefined;
  'header:dashboard:home:click': undefined;
  'header:search:click': undefined;
  'header:additional:action': { action?: RecordAction['handler'] };
  'edit:view:save': SavedRecord;
  'list:settings:save': { module: string };
  'user:picture:change': { pictureId: string };
}

export type ActionName = keyof ComponentActions;

/** One action on its way from a view to its handler. */
export type ComponentAction<Name extends ActionName = ActionName> = {
  [Each in Name]: { name: Each; options?: ComponentActions[Each] };
}[Name];

type PascalCase<Path extends string> = Path extends `${infer First}:${infer Rest}`
  ? `${Capitalize<First>}${PascalCase<Rest>}`
  : Capitalize<Path>;

/** The method name for an action: `onEditViewSave` handles "edit:view:save". */
export type HandlerName<Name extends string = ActionName> = `on${PascalCase<Name>}`;

/**
 * The handlers of all actions. A class says `implements ActionHandlers`, and the compiler checks the names and
 * options of the handlers it has. A handler that returns true ends the search; after any other result the next one is
 * tried.
 */
export type ActionHandlers = {
  [Name in ActionName as HandlerName<Name>]?: (options: ComponentActions[Name]) => unknown;
};
