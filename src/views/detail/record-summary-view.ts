import { takeFailureText } from '../../app/errors/take-failure-text';
import { untilIdle } from '../../app/utils/page';
import { RepeatFieldNames } from '../../fields/recurrence/repeat-fields';
import type { RequestMethod } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { loadContext } from '../../framework/components/load-context';
import type { ViewField } from '../../framework/metadata/metadata-types';
import type { SyncSettings } from '../../framework/records/sync-options';
import { ComingValues, LACK_CHANGE } from '../../ui/coming-values';
import { StaticView } from '../../ui/static-view';
import type { TarvoViewOptions } from '../../ui/tarvo-view';
import { getLinkFields, getShowableFields } from '../../ui/view-field-lists';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'record-summary': typeof RecordSummaryView;
  }
}

/** Modules with recurring records, and the field for the recurrence. */
const REPEATED = ['Calls', 'Meetings'];
const ATTACHMENTS = 'multi-attachments';
const RECURRENCE = {
  name: 'recurrence',
  type: 'recurrence',
  default: 'LBL_NONE',
  vname: 'LBL_REPEAT_TYPE',
};

/** A field takes 64 pixels or more, and something else is always above the fields. */
const LOWEST_FIELD = 80;
/** The other fields appear after this many milliseconds at the latest. */
const LONGEST_WAIT = 300;

/** The fields of a record, read-only. The screen loads the record. */
export class RecordSummaryView extends StaticView {
  override _stringType = 'record-summary';
  override className = 'view__record-summary scroll';
  /** Renders the fields once their values have arrived. Until then, a notice replaces them. */
  state: 'loading' | 'failed' | 'loaded' = 'loading';
  /** Why the record couldn't be loaded. */
  failureText = '';
  /** The screen is opening. Only draw the fields that fit on it, so that the user sees them sooner. */
  #isOpening = true;

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .record-summary__retry': () => this.#retry(),
      ...own,
    });
  }

  override initialize(options: TarvoViewOptions): void {
    options.meta ??= { ...app.metadata.getView(options.module, 'detail'), action: 'detail' };
    super.initialize(options);
    if (this.model) this.trackFormChange(this.model);
  }

  override getDataView(): string {
    return 'detail';
  }

  // Fields

  /**
   * The fields to show for the record's values, without the name, picture and file, which are on the card above.
   * Attachments are listed here, because the card only says that there are some.
   */
  override getDisplayFields(): ViewField[] {
    const module = this.module ?? '';
    const { headerField, avatarField, docFields } =
      app.contextMetaManager.getContextMeta('detail', module) ?? {};
    const onCard = [headerField?.name, avatarField?.name, ...Object.keys(docFields ?? {})];
    const fields = [...super.getDisplayFields(), ...getLinkFields(this)];
    if (REPEATED.includes(module)) fields.unshift(RECURRENCE);
    return getShowableFields(fields, module).filter(
      ({ name, type }) => type === ATTACHMENTS || !onCard.includes(name),
    );
  }

  get drawnFields(): ViewField[] {
    // The size of the window is only known after a layout.
    const count = this.#isOpening ? Math.ceil(screen.height / LOWEST_FIELD) : undefined;
    return this.displayFields.slice(0, count);
  }

  override getContextFields(): string[] {
    const repeatFields = REPEATED.includes(this.module ?? '') ? Object.values(RepeatFieldNames) : [];
    return [...(super.getContextFields() ?? []), ...repeatFields];
  }

  // Data

  override onAfterRender(): void {
    super.onAfterRender();
    this.#markComingFields();
    if (this.isLoaded && this.#isOpening) this.#drawRest(this.displayFields.slice(this.drawnFields.length));
  }

  async #drawRest(definitions: ViewField[]): Promise<void> {
    this.#isOpening = false;
    if (!definitions.length) return;
    const [place] = this.$('.record-summary__fields');
    await untilIdle({ timeout: LONGEST_WAIT });
    // Meanwhile the view may have drawn all its fields again.
    if (this.disposed || place?.parentElement !== this.el) return;
    const drawn = new Set(this.fields.values());
    const fields = definitions.map((def) => app.view.createField({ def, viewDefs: def, view: this }));
    place.insertAdjacentHTML('beforeend', fields.map((field) => field.getPlaceholder()).join(''));
    // The members of a group are fields of the view, too.
    for (const field of this.fields.values()) if (!drawn.has(field)) this._renderField(field);
    this.#markComingFields();
  }

  #markComingFields(): void {
    if (this.model) ComingValues.of(this.model).mark(this.fields.values());
  }

  override bindDataChange(): void {
    const { model } = this;
    if (!model) return;
    ComingValues.of(model);
    this.listenTo(model, LACK_CHANGE, this.#markComingFields);
    // The user can already mark the record as a favorite. That doesn't load any values.
    this.listenTo(model, 'sync', (_record, _answer, options: SyncSettings = {}) => {
      if (options.method === 'read') this.#enter('loaded');
    });
    // A value that was already empty fires no other change event.
    const marks = 'change:_erased_fields change:_awaited_fields';
    this.listenTo(model, marks, () => this.isLoaded && this.render());
    this.listenTo(model, 'data:sync:error', (method: RequestMethod) => {
      if (method !== 'read' || this.state !== 'loading') return;
      this.failureText = takeFailureText();
      this.#enter('failed');
    });
  }

  #retry(): void {
    app.alert.dismissAll('error');
    this.#enter('loading');
    // Errors arrive as an event.
    loadContext(this.context, { forceFetch: true, backgroundSync: true }).catch(() => {});
  }

  #enter(state: typeof this.state): void {
    if (this.state === state) return;
    this.state = state;
    if (this._rendered) this.render();
  }

  get isLoaded(): boolean {
    return this.state === 'loaded';
  }

  get hasFailed(): boolean {
    return this.state === 'failed';
  }
}
