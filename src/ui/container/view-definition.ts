import type { ViewClass } from '../../framework/components/view-manager';
import type { TarvoView, TarvoViewOptions } from '../tarvo-view';

/** Describes a child of a container. All properties become options of the child. */
export interface ViewDefinition extends TarvoViewOptions {
  /** The child's class, or its name. */
  view?: string | ViewClass<TarvoView>;
  /** Takes precedence over `view`. */
  name?: string;
  /** The child's id in the container. Defaults to its name. */
  viewId?: string;
  isRootScreen?: boolean;
  isRecordScreen?: boolean;
}

export interface ContainerViewOptions extends TarvoViewOptions {
  views?: ViewDefinition[];
  isRootScreen?: boolean;
  isRecordScreen?: boolean;
}

/** What a container does with its children. */
export type ViewAction =
  Exclude<TarvoView['viewActions'][keyof TarvoView['viewActions']], 'onBeforeRender'> | 'header_config';

/** The place of a child. Empty before the child is created and after it is disposed. */
export type ViewSlot = TarvoView | undefined;
