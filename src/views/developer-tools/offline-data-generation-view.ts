/*
 * Turns a form into jobs that fill the device with fake data. A click on an element with
 * `data-action` leads to the job of that name, which reads its amounts from the form at that
 * moment. Only one job runs at a time, and its progress is told in one alert. The modules and
 * relationships on offer are read once, when the view is initialized.
 */
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { generateCallerIdRecords, readWantedCallers } from '../../offline/dev/fake-callers';
import { FakeDataGenerator, type FakeRelationship } from '../../offline/dev/fake-data-generator';
import { StaticView } from '../../ui/static-view';
import type { TarvoViewOptions } from '../../ui/tarvo-view';

const ALERT = 'DATA_GEN_ALERT';
const WRONG_NUMBERS = 'Wrong number format. It must be a "{number_int64}-{name}" separated with ;';

/** Fills the device with generated records and links. */
export class OfflineDataGenerationView extends StaticView {
  override template = 'offline-data-generation';
  override className = 'offline-screen scroll';
  readonly defaultAmount = 1000;
  readonly defaultCallers = 20000;
  modules: string[] = [];
  relationships: FakeRelationship[] = [];
  #generator?: FakeDataGenerator;
  #isBusy = false;

  override initialize(options: TarvoViewOptions): void {
    super.initialize(options);
    const { storage } = app.offline ?? {};
    // Without offline storage there is no generator. The lists stay empty, and the jobs that need
    // the generator do nothing.
    if (!storage) return;
    this.#generator = new FakeDataGenerator(storage);
    // Sorts a copy, so the generator's own list keeps its order.
    this.modules = [...this.#generator.availableModules].sort();
    this.relationships = this.#generator.availableRelationships;
  }

  override events(own?: DomEvents): DomEvents {
    // `currentTarget` is the element with the action, even if the click lands on something inside
    // it.
    return super.events({
      'click [data-action]': ({ currentTarget }) => this.#start(currentTarget.dataset.action),
      'change [name="relationship"]': () => this.#showModules(),
      ...own,
    });
  }

  override onAfterRender(): void {
    super.onAfterRender();
    // Rendering replaces the elements that name the two modules, so they are filled again for the
    // relationship selected at that time.
    this.#showModules();
  }

  /**
   * An empty field gives 0, and text that is no number gives NaN.
   */
  #readNumber(name: string): number {
    return Number(this.$(`[name="${name}"]`).val());
  }

  #getRelationship(): FakeRelationship | undefined {
    const name = this.$('[name="relationship"]').val();
    return this.relationships.find((relationship) => relationship.name === name);
  }

  #showModules(): void {
    const { parentModule = '', childModule = '' } = this.#getRelationship() ?? {};
    this.$('.data-generation__parent').text(parentModule);
    this.$('.data-generation__child').text(childModule);
  }

  /** The number of records to create in each selected module. */
  #readSelection(): Record<string, number> {
    // Modules that are not ticked are left out instead of getting 0. With only Contacts ticked and
    // 5 as its amount, the result is { Contacts: 5 }.
    const chosen = this.modules.filter((module) => this.$(`[name="use-${module}"]`).prop('checked'));
    return Object.fromEntries(chosen.map((module) => [module, this.#readNumber(`amount-${module}`)]));
  }

  async #start(action?: string): Promise<void> {
    const generator = this.#generator;
    const callers = readWantedCallers(String(this.$('[name="wanted-callers"]').val()));
    // The entries are functions, so building this table starts nothing, and the checks below can
    // still stop the job.
    const work: Record<string, () => Promise<void> | undefined> = {
      'generate-default-data': () => generator?.generateRecords({}, this.#readNumber('amount')),
      'generate-selected-data': () => {
        // An empty selection must not reach the generator, because the job above passes an empty
        // object for its default data.
        const selection = this.#readSelection();
        return Object.keys(selection).length ? generator?.generateRecords(selection) : undefined;
      },
      'generate-default-relationship': () => generator?.generateAllRelations(),
      'generate-selected-relationship': () => {
        const relationship = this.#getRelationship();
        const [parentAmount, childAmount] = [this.#readNumber('parents'), this.#readNumber('children')];
        return relationship && generator?.generateRelationship(relationship, { parentAmount, childAmount });
      },
      'generate-callerid-records': () => generateCallerIdRecords(this.#readNumber('callers'), callers),
    };
    if (this.#isBusy || !action) return;
    // Checked before the view counts as busy, so the user can correct the text and try again.
    if (action === 'generate-callerid-records' && !callers) {
      app.dialogs.showAlert(WRONG_NUMBERS);
      return;
    }
    // Set before the first `await`, so a second click finds it. `finally` clears it after a
    // failure too, or no further job could start.
    this.#isBusy = true;
    // The messages share one key, so a job has one alert that changes. Only the one for success
    // closes by itself.
    const tell = (level: 'info' | 'success' | 'error', messages: string) =>
      app.alert.show(ALERT, { level, messages, autoClose: level === 'success', forceUpdate: true });
    tell('info', 'Working hard ...');
    try {
      await work[action]?.();
      tell('success', 'Done!');
    } catch (error) {
      tell('error', String(error));
    } finally {
      this.#isBusy = false;
    }
  }
}
