import { forbidOtherEvents } from '../../app/screens/record-events';
import { checkConnection, isOnline } from '../../app/utils/connection';
import { InviteesField } from '../../fields/invitees/invitees-field';
import { app } from '../../framework/app';
import type { ViewField } from '../../framework/metadata/metadata-types';
import type { ValidationTask } from '../../framework/records/bean-validation';
import type { Attributes, SetOptions } from '../../framework/records/model';
import { getRecordName } from '../../framework/records/record-names';
import { ADOPTED } from '../../framework/records/record-versions';
import type { SaveOptions } from '../../framework/records/sync-options';
import { TarvoBean } from '../../framework/records/tarvo-bean';
import { askAboutSeries, isInSeries, reachSeries } from '../actions/delete-record';
import type { EditViewOptions } from '../edit/edit-view';
import type { SaveStep, SaveStop } from '../edit/save-chain';
import { TasksEditView } from '../edit/tasks-edit-view';
import { DEFAULT_DURATION, getChosenDuration, getDuration, getEnd, roundUpStart } from './appointment-times';
import { completeAppointment } from './copied-appointment';
import { Invitations } from './invitations';
import { MovingRule, toRule } from './recurrence-rule';
import { validateRule } from './validate-rule';

/** The known values of a call that took place. */
interface CallValues {
  date_start?: string;
  duration_hours: string;
  duration_minutes: string;
  [field: string]: string | undefined;
}

const TIMES = ['date_start', 'date_end'];
const DURATION = ['duration_hours', 'duration_minutes'];

const RECURRENCE: ViewField = {
  name: 'recurrence',
  type: 'recurrence',
  default: 'LBL_NONE',
  vname: 'LBL_REPEAT_TYPE',
};

/** The form for calls and meetings, with their times, recurrence and guests. */
export class CallsMeetingsEditView extends TasksEditView {
  readonly #rule = new MovingRule();
  /** The last save has moved a whole series. */
  #hasMoved = false;

  override initialize(options: EditViewOptions): void {
    super.initialize(options);
    const { model } = this;
    if (!model) return;
    model.addValidationTask('date_range_validation', this._validateRange);
    validateRule(model, () => (this.#hasNewRule() ? toRule(model.attributes) : {}));
    if (!this.isCreate) return;
    this.parts = new Invitations(model);
    this.listenTo(model, 'change:parent_name', this._addParentAsInvitee);
    if (!this.context.get('duplicate')) this._setDefaultDateValues(model);
  }

  override _setDuplicateOptions(options: EditViewOptions): void {
    super._setDuplicateOptions(options);
    const { model, sourceModel } = options.context?.attributes ?? {};
    if (model && sourceModel instanceof TarvoBean) completeAppointment(model, sourceModel);
  }

  override bindDataChange(): void {
    super.bindDataChange();
    if (!this.model) return;
    this.listenTo(this.model, 'change:date_start', this.#onStartChange);
    this.listenTo(this.model, 'change:date_start change:date_end', this.#removeOrderErrors);
    this.listenTo(this.model, ADOPTED, this.#moveAdoptedRule);
    this.listenTo(this.model, 'sync', this.#noteNewSeries);
  }

  /** A series that the server doesn't have yet has no other events, so the form stays about all of them when it is sent. */
  #noteNewSeries(): void {
    if (this.#isUnsent) this.context.set('isParentRecurrence', true);
  }

  // Fields

  override getDisplayFields(): ViewField[] {
    const fields = super.getDisplayFields();
    const place = fields.findIndex(({ name }) => name === 'date') + 1;
    return [...fields.slice(0, place), RECURRENCE, ...fields.slice(place)];
  }

  /** Adds the parent of a new call or meeting as a guest, if possible. */
  _addParentAsInvitee(record: TarvoBean, name: unknown): void {
    const { parent_type: module, parent_id: id } = record.attributes;
    if (id) this.#invite(app.data.createBean(String(module), { id: String(id), name }));
  }

  /** The server invites the person from whose record a meeting is created, even if it is about their company. */
  override _populateParentInfo(parent: Attributes, module: string): void {
    const hasLeft = this.hasLeftOrigin();
    super._populateParentInfo(parent, module);
    const person = app.data.createBean(module, parent);
    if (hasLeft || !getRecordName(person)) return;
    this.#invite(person);
    this.unsaved?.leaveOutEntry('invitees', String(person.id));
  }

  #invite(guest: TarvoBean): void {
    const field = this.getField('invitees');
    if (field instanceof InviteesField) field.setSelectedInvitees([guest]);
  }

  // Times

  _setDefaultDateValues(model: TarvoBean): void {
    const { defaultFieldsValues = {} } = this.options.data ?? {};
    const { date_start } = defaultFieldsValues;
    const start = roundUpStart(date_start ? new Date(String(date_start)) : new Date()).toISOString();
    const duration = getChosenDuration(defaultFieldsValues);
    const times = { date_start: start, date_end: getEnd(start, duration), ...toFields(duration) };
    model.set({ send_invites: false, ...defaultFieldsValues, ...times });
  }

  /**
   * Moves the end and the days of a series when the user changes the start. Loaded records and restored drafts already
   * have the right ones.
   */
  #onStartChange(record: TarvoBean, start: unknown, { isDraft }: SetOptions = {}): void {
    if (record.inSync || isDraft) return;
    this.#moveRule(record, record.previous('date_start'));
    const date_end = record.hasChanged('date_end') ? undefined : getEnd(start, DEFAULT_DURATION);
    if (date_end) record.set({ date_end });
  }

  /** Somebody else has moved the series. Their rule fits their start, and the user's start may stay another one. */
  #moveAdoptedRule(): void {
    if (this.model) this.#moveRule(this.model, this.unsaved?.stored?.date_start);
  }

  #moveRule(record: TarvoBean, former: unknown): void {
    const { attributes } = record;
    if (this.#isWholeSeries) record.set(this.#rule.follow(attributes, former, attributes.date_start));
  }

  /** The rule belongs to all events, so a single event can move without it. */
  get #isWholeSeries(): boolean {
    return this.isCreate || Boolean(this.context.get('isParentRecurrence'));
  }

  /** The server doesn't have the record yet, as far as the form knows. */
  get #isUnsent(): boolean {
    return !this.model?.get('date_modified');
  }

  /** Fills in the values of a call that was made from the app. Keeps what a restored draft has. */
  setCallData({ date_start, duration_hours, duration_minutes, ...values }: CallValues): void {
    const start = new Date(date_start ?? Date.now()).toISOString();
    const duration = { hours: Number(duration_hours), minutes: Number(duration_minutes) };
    const fill = () => {
      this.model?.set({ ...values, date_start: start });
      this.model?.set({ date_end: getEnd(start, duration), ...toFields(duration) });
    };
    this.unsaved?.fillIn(fill, { isDraft: true });
  }

  readonly _validateRange: ValidationTask = (fields, errors, next) => {
    const { date_start, date_end } = this.model?.attributes ?? {};
    if (date_start && date_end && Date.parse(String(date_start)) > Date.parse(String(date_end))) {
      errors.date_start = { ...errors.date_start, isBefore: this.#getLabel('date_end') };
      errors.date_end = { ...errors.date_end, isAfter: this.#getLabel('date_start') };
    }
    next(null, fields, errors);
  };

  /** Both times show that they are in the wrong order, and the user only has to correct one. */
  #removeOrderErrors(record: TarvoBean): void {
    if (!TIMES.every((name) => record.get(name))) return;
    for (const name of TIMES) this.getField(name)?.removeValidationErrors();
  }

  /** The new rule can be incomplete if the session expired while the user entered it. */
  #hasNewRule(): boolean {
    return this._getChangedFields().some((name) => name.startsWith('repeat_'));
  }

  #getLabel(name: string): string {
    const { label, vname } = this.model?.getFieldDefinition(name) ?? {};
    return app.lang.get(String(label || vname || name), this.module);
  }

  // Saving

  /** The save is for all events of a series. A new series may already be stored if only its invitations failed. */
  get #isSeries(): boolean {
    const { model } = this;
    return Boolean(model && !model.isNew() && this.#isWholeSeries && isInSeries(model));
  }

  override _getSavingTasks(extraFields: string[]): SaveStep[] {
    const hasMoved = this._getChangedFields().some((name) => TIMES.includes(name));
    if (hasMoved) this.#updateDuration();
    return [
      { name: 'connection', run: async () => this.#checkSeries() },
      ...super._getSavingTasks(hasMoved ? [...extraFields, ...DURATION] : extraFields),
    ];
  }

  /** A series that the server has can only be changed while it can be reached. */
  #checkSeries(): SaveStop | undefined {
    const canBeSaved = !this.#isSeries || this.#isUnsent || checkConnection('save_recurrence');
    return canBeSaved ? undefined : 'offline';
  }

  #updateDuration(): void {
    const { date_start, date_end } = this.model?.attributes ?? {};
    const duration = getDuration(date_start, date_end);
    if (duration) this.model?.set(toFields(duration));
  }

  override getModelSaveOptions(fields: string[]): SaveOptions<TarvoBean> {
    const options = super.getModelSaveOptions(fields);
    this.#hasMoved =
      this.#isSeries && fields.some((name) => TIMES.includes(name) || name.startsWith('repeat_'));
    return this.#isSeries ? { ...options, ...reachSeries(this.model) } : options;
  }

  /** The server has created the later events of a series that has moved again, so the former ones are gone. */
  override handleSaveSuccess(): void {
    if (this.#hasMoved && this.model) forbidOtherEvents(this.model);
    super.handleSaveSuccess();
  }

  // Deleting

  override async onDeleteClick(): Promise<void> {
    const { model } = this;
    if (!model || !isInSeries(model) || !isOnline()) return super.onDeleteClick();
    askAboutSeries({ deleteOne: () => this.deleteRecord(), deleteAll: () => this.deleteAllOccurrences() });
  }

  deleteAllOccurrences(): void {
    this.deleteRecord(reachSeries(this.model));
  }
}

function toFields({ hours, minutes }: { hours: number; minutes: number }): Attributes {
  return { duration_hours: hours, duration_minutes: minutes };
}
