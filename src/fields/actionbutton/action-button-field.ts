import { isEqual } from 'lodash-es';
import { isOnline } from '../../app/utils/connection';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { isSameValue } from '../../framework/records/same-value';
import { isOn } from '../../framework/utils/is-on';
import { LatestLoad } from '../../framework/utils/latest-load';
import { membersOf } from '../../framework/utils/members';
import { listIds } from '../../offline/sql/log-row';
import { TarvoField } from '../base/tarvo-field';
import type { ListText } from '../list-text';
import type { ActionButton } from './action-button';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    actionbutton: typeof ActionButtonField;
  }
}

/** Fired on the record when the steps of a button have ended. */
const USED = 'action-button:used';

/** The action buttons of a record. Which ones are shown can depend on the record's values. */
export class ActionButtonField extends TarvoField {
  static override listText?: ListText = () => '';

  buttons: ActionButton[] = [];
  readonly #loads = new LatestLoad();
  /** The server has yet to decide on the buttons. Those that it will probably allow keep their space free until then. */
  areComing = false;
  #isRunning = false;
  /** The buttons were last loaded without a connection, so those with a formula are missing. */
  #isIncomplete = false;

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .action-button': this.onButtonClick,
      'click .action-button__dropdown': this.onMoreClick,
      ...own,
    });
  }

  get settings(): Record<string, unknown> {
    return membersOf(membersOf(this.def.options).settings);
  }

  /** Shows one button, and the others in a dropdown. */
  get isDropdown(): boolean {
    return this.settings.type === 'dropdown' && this.buttons.length > 1;
  }

  get isGroup(): boolean {
    return this.settings.type === 'buttonGroup';
  }

  get isLabelShown(): boolean {
    return isOn(this.settings.showFieldLabel);
  }

  get shownButtons(): ActionButton[] {
    return this.isDropdown ? this.buttons.slice(0, 1) : this.buttons;
  }

  override bindDataChange(): void {
    const isOffered = this.model.id && !(this.isEdit && isOn(this.settings.hideOnEdit));
    if (!isOffered) return;
    this.areComing = true;
    this.listenTo(this.model, `sync ${USED}`, this.#load);
    // Forms and other screens pass on new values. The record has no `sync` of its own then. In a form, the values that
    // the user enters don't count before they are saved.
    if (!this.isEdit) this.listenTo(this.model, 'change', () => this.#hasNews() && this.#load());
    // The server evaluates the formulas, and only now has what was changed without a connection.
    this.listenTo(app.events, 'offline:tx:success', ({ tx }) => {
      if (listIds(tx).includes(this.model.id ?? '')) this.#load();
    });
    // Before it has all changes, the server would answer for the former values.
    this.listenTo(app.events, 'offline:status:update', (status) => {
      const { noConnection, isConnecting, totalTransactions = 0, failedTransactions = 0 } = status;
      const isReady = !noConnection && !isConnecting && totalTransactions === failedTransactions;
      if (this.#isIncomplete && isReady) this.#load();
    });
    if (this.model.dataFetched) this.#load();
    // Has to be there before the record is, to know which buttons to expect.
    else app.areas.load('actionButtons').catch(() => {});
  }

  /** Whether the last change was a real one: the device and the server write the same value in different ways. */
  #hasNews(): boolean {
    const { model } = this;
    // The `sync` that follows loads the buttons.
    if (model.inSync) return false;
    return Object.entries(model.changed).some(
      ([name, value]) => model.getFieldDefinition(name) && !isSameValue(model.previous(name), value),
    );
  }

  async #load(): Promise<void> {
    const { buttons } = membersOf(this.def.options);
    this.#isIncomplete = !isOnline();
    const available = await this.#loads
      .run(async () => {
        const { actionButtons } = await app.areas.load('actionButtons');
        const { model } = this;
        if (this.areComing) this.#show(actionButtons.getExpectedButtons(buttons, model));
        const present = await actionButtons.getAvailableButtons(buttons, model.module, model.id);
        return present.filter((button) => actionButtons.isPermitted(button, model));
      })
      // The buttons load with the next response for the record.
      .catch(() => []);
    if (!available || this.disposed) return;
    // Don't replace a button that the user is just pressing.
    if (!this.areComing && isEqual(available, this.buttons)) return;
    this.areComing = false;
    this.#show(available);
  }

  #show(buttons: ActionButton[]): void {
    this.buttons = buttons;
    this.render();
  }

  /** A form uses the same template. */
  override _getFallbackTemplate(): string {
    return 'detail';
  }

  override onAfterRender(): void {
    super.onAfterRender();
    this.getFieldElement().toggleClass('hide', !this.buttons.length);
  }

  onButtonClick({ currentTarget }: JQuery.TriggeredEvent): void {
    this.#run(this.buttons.find(({ buttonId }) => buttonId === currentTarget.dataset.buttonId));
  }

  onMoreClick(): void {
    app.dialogs.showActionSheet(
      this.buttons.map(({ label }) => label),
      { title: this.label, onSelectCb: (index) => this.#run(this.buttons[index]) },
    );
  }

  /** Ignores a second tap while the action runs. */
  async #run(button?: ActionButton): Promise<void> {
    if (!button || this.#isRunning) return;
    this.#isRunning = true;
    const { model, view } = this;
    try {
      const area = await app.areas.loadForUser('actionButtons');
      await area?.actionButtons.handleButtonActions(button, model, view);
    } finally {
      this.#isRunning = false;
      // The user may have given the record away, but can repeat a step that has failed. The screen may have new fields by now.
      model.trigger(USED);
    }
  }
}
