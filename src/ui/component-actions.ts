import type { SavedRecord } from '../app/screens/after-save';
import type { RecordAction } from './record-actions/record-action';

/**
 * What a view can ask its screen to do: name of the action to its options. A module that sends an action
 * declares it here by merging.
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

/** One action on its way from a view to whoever handles it. */
export type ComponentAction<Name extends ActionName = ActionName> = {
  [Each in Name]: { name: Each; options?: ComponentActions[Each] };
}[Name];

type PascalCase<Path extends string> = Path extends `${infer First}:${infer Rest}`
  ? `${Capitalize<First>}${PascalCase<Rest>}`
  : Capitalize<Path>;

/** The method that handles an action: "edit:view:save" is handled by `onEditViewSave`. */
export type HandlerName<Name extends string = ActionName> = `on${PascalCase<Name>}`;

/**
 * The handlers of all actions. A class says `implements ActionHandlers`, and the compiler checks the names and
 * options of those that it has. True ends the offering; anything else lets the action go on to the next.
 */
export type ActionHandlers = {
  [Name in ActionName as HandlerName<Name>]?: (options: ComponentActions[Name]) => unknown;
};
