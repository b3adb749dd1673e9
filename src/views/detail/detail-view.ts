import type { LoadOptions } from '../../framework/components/load-context';
import { ContainerView } from '../../ui/container/container-view';
import type { ContainerViewOptions, ViewDefinition } from '../../ui/container/view-definition';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    detail: typeof DetailView;
  }
}

/** The screen of one record: its card, and below it its fields and what belongs to it, on tabs. */
export class DetailView extends ContainerView {
  override _stringType = 'detail';
  /** The tabs that load again when the record was saved elsewhere. */
  partialLoadViewIds = ['relatedrecs'];
  isRecSummaryVisible = true;
  isRelatedRecsVisible = true;

  /** The tabs in their order. A module's own screen adds to them. */
  getTabViews(_options: ContainerViewOptions): ViewDefinition[] {
    return [];
  }

  override loadData(options?: LoadOptions & { partialLoad?: boolean }): Promise<unknown> {
    return super.loadData(options);
  }
}
