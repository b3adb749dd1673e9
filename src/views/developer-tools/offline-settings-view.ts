/*
 * Edits the debug settings of offline mode in place. The view works on the object in `app.config`
 * itself, so what reads that object sees a change at once. The flags live only there, while the
 * tracing settings are also kept in the cache and merged back when the view is created. Two more
 * controls lead away from the screen, to a sync and to the generation of data.
 */
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { Context } from '../../framework/records/context';
import { membersOf } from '../../framework/utils/members';
import { StaticView } from '../../ui/static-view';
import { OfflineDataGenerationView } from './offline-data-generation-view';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    offlineSettings: typeof OfflineSettingsView;
  }
}

/**
 * Serves both as the list to show and as the set of names that may be written.
 */
const FLAGS = ['online', 'forceMigrate', 'syncManagerEnabled', 'monitorStatus', 'outOfSpace'] as const;
const TRACING_KEY = 'offline_debug';

/** Developer settings that change how offline mode works until the next start. */
export class OfflineSettingsView extends StaticView {
  override _stringType = 'offline-settings';
  override template = 'offline-settings';
  override className = 'offline-screen scroll';
  readonly #debug = app.config.offline.debug;

  constructor(...options: ConstructorParameters<typeof StaticView>) {
    super(...options);
    const { performanceTracing } = membersOf(app.cache.get(TRACING_KEY));
    // Only the stored members replace those of the configuration. If nothing was stored, it stays
    // as it is.
    Object.assign(this.#debug.performanceTracing, performanceTracing);
  }

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'change .offline-settings__flag': ({ target }) => this.#setFlag(target.name, target.checked),
      'change .offline-settings__zipkin': ({ target }) =>
        this.#setTracing({ defaultReporter: target.checked ? 'zipkin' : 'console' }),
      'change .offline-settings__url': ({ target }) => this.#setTracing({ zipkinServerUrl: target.value }),
      'click .offline-settings__sync': syncMetadata,
      'click .offline-settings__generate': openDataGeneration,
      ...own,
    });
  }

  // For the template

  get flags(): { name: string; isOn: boolean }[] {
    return FLAGS.map((name) => ({ name, isOn: this.#debug[name] }));
  }

  get tracing() {
    const { performanceTracing } = this.#debug;
    // A copy, so that `isZipkin`, which only the template needs, does not end up among the stored
    // settings.
    return { ...performanceTracing, isZipkin: performanceTracing.defaultReporter === 'zipkin' };
  }

  #setFlag(name: string, isOn: boolean): void {
    // A name outside the list is ignored, so a control can't add members to the settings.
    const flag = FLAGS.find((each) => each === name);
    if (flag) this.#debug[flag] = isOn;
  }

  /** These settings survive a restart. */
  #setTracing(changes: { defaultReporter?: string; zipkinServerUrl?: string }): void {
    const { performanceTracing } = this.#debug;
    Object.assign(performanceTracing, changes);
    // Stores the whole object and not just the changes. Otherwise a new address would drop the
    // stored choice of reporter.
    app.cache.set(TRACING_KEY, { performanceTracing });
  }
}

function syncMetadata(): void {
  app.alert.dismissAlerts();
  // The field loses focus while its view still exists. After the next line, the screens are
  // disposed of.
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
  app.controller.clean({ disposeAll: true });
  app.tarvo.syncApp();
}

/**
 * Passes the class itself, so the view needs no entry in the area's list of views.
 */
function openDataGeneration(): void {
  app.controller.loadScreen({
    view: OfflineDataGenerationView,
    context: new Context({ create: true }),
    headerConfig: { title: 'Data Generation', cancel: true },
    isDynamic: true,
  });
}
