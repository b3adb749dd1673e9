import { omit } from 'lodash-es';
import { logError } from '../../app/logger';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { LoadOptions } from '../../framework/components/load-context';
import type { ViewClass } from '../../framework/components/view-manager';
import type { Place, ViewName } from '../component-registry';
import { ContainerView } from '../container/container-view';
import type { ContainerViewOptions, ViewDefinition } from '../container/view-definition';
import type { TarvoView } from '../tarvo-view';

interface AreaPartOptions extends ContainerViewOptions {
  /** The view to show. It gets the remaining options. */
  part: Place<ViewName>;
}

/**
 * A tab, or another part of a screen, whose view belongs to an area. The rest of the screen can be used while it
 * loads:
 *
 * { title, view: AreaPartView, part: { baseType: 'forecast', module } }
 */
export class AreaPartView extends ContainerView {
  declare options: AreaPartOptions;
  hasFailed = false;
  #arrival = Promise.resolve();

  override initialize(options: AreaPartOptions): void {
    if (!app.areas.hasLoaded([options.part])) {
      this.template = 'area-part';
      this.#arrival = this.#fetch(options);
    }
    super.initialize(options);
  }

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .area-part__retry': () => app.areas.tryAgain(() => this.#tryAgain()),
      ...own,
    });
  }

  override getViewDefs(options: AreaPartOptions): ViewDefinition[] {
    const { part } = options;
    if (!app.areas.hasLoaded([part])) return [];
    // Every view of the app extends TarvoView.
    const view = app.componentRegistry.getViewClass(part) as ViewClass<TarvoView> | undefined;
    return [{ ...omit(options, 'part', 'el', 'name', 'type', 'viewId'), view }];
  }

  async #fetch(options: AreaPartOptions): Promise<void> {
    try {
      await app.areas.loadViews([options.part]);
    } catch (error) {
      logError(error);
      this.hasFailed = true;
    }
    if (this.disposed) return;
    if (!this.hasFailed) {
      this.template = app.template.empty;
      this.initViewDefs(options);
    }
    if (this._rendered) this.render();
  }

  async #tryAgain(): Promise<void> {
    this.hasFailed = false;
    this.#arrival = this.#fetch(this.options);
    this.render();
    await this.loadData();
  }

  override async loadData(options?: LoadOptions): Promise<unknown> {
    await this.#arrival;
    return this.disposed ? undefined : super.loadData(options);
  }
}
