import { HeaderView } from './header-view';

declare module '../component-registry' {
  interface ViewTypes {
    headerEdit: typeof HeaderEditView;
  }
}

/** The header of screens on which a record is edited: save, cancel, and what else can be done with the record. */
export class HeaderEditView extends HeaderView {}
