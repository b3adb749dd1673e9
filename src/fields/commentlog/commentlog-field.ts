import { sortBy } from 'lodash-es';
import { type Mention, readMentions } from '../../app/utils/mentions';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { MixedBeanCollection } from '../../framework/records/mixed-bean-collection';
import { type Attributes, FROM_SERVER, type SetOptions } from '../../framework/records/model';
import { saveOnce } from '../../framework/records/save-once';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import type { AreaModule } from '../../ui/areas/area';
import { TarvoView } from '../../ui/tarvo-view';
import { TarvoField } from '../base/tarvo-field';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    commentlog: typeof CommentLogField;
  }
}

type CommentOptions = Parameters<AreaModule<'posts'>['writeComment']>[1];

const LINK = 'commentlog_link';
const PREVIEW_LENGTH = 5;

/** A comment as the list shows it. */
interface ShownComment {
  value: string;
  tags: Mention[];
  authorName: string;
  authorId: string;
  enteredDate: string;
}

/** The comments on a record, oldest first until the user reverses the order. */
export class CommentLogField extends TarvoField {
  isDescSort = false;
  /** The visible comments, in display order. */
  comments: ShownComment[] = [];

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .show-more-btn': this.onExpandClick,
      'click .commentlog__sort': this.onSortClick,
      'click .comment__info_expand': this.onCommentClick,
      'click .add-comment__button': this.onAddClick,
      ...own,
    });
  }

  override bindDataChange(): void {
    super.bindDataChange();
    this.listenTo(this.context, 'change:isCommentLogOpen', this.redraw);
    this.listenTo(this.model, `change:${this.name}`, (_record, _log, options?: SetOptions) => {
      if (options?.isWritten) this.#showNewest();
    });
  }

  /** The user has written a comment, and wants to see it. */
  #showNewest(): void {
    this.isListExpanded = true;
    const shown = this.$('.commentlog__comment').get();
    const newest = shown.at(this.isDescSort ? 0 : -1);
    requestAnimationFrame(() => newest?.scrollIntoView({ block: 'center' }));
  }

  /** The screen remembers this, because it can draw its fields again. */
  get isListExpanded(): boolean {
    return Boolean(this.context.get('isCommentLogOpen'));
  }

  set isListExpanded(isExpanded: boolean) {
    this.context.set({ isCommentLogOpen: isExpanded });
  }

  get log(): MixedBeanCollection | undefined {
    return this.model.getRecords(this.name);
  }

  get #count(): number {
    return this.log?.length ?? 0;
  }

  get canAddComments(): boolean {
    return app.acl.hasAccessToModel('edit', this.model, this.name);
  }

  get isSortable(): boolean {
    return this.#count > 1;
  }

  get isShowMoreVisible(): boolean {
    return this.#count > PREVIEW_LENGTH;
  }

  get expandBtnLabel(): string {
    const label = this.isListExpanded
      ? 'LBL_COMMENTLOG_EXPANDBUTTON_COLLAPSE'
      : 'LBL_COMMENTLOG_EXPANDBUTTON_EXPAND';
    return app.lang.get(label, undefined, { commentsLeft: this.#count - PREVIEW_LENGTH });
  }

  get maxLength(): number {
    return app.config.ui.commentLogMaxEntryLength;
  }

  override isValueEmpty(): boolean {
    return !this.#count;
  }

  override onBeforeRender(): void {
    super.onBeforeRender();
    const sorted = sortBy(this.log?.models ?? [], (record) => Date.parse(String(record.get('date_entered'))));
    if (this.isDescSort) sorted.reverse();
    this.comments = sorted.slice(0, this.isListExpanded ? undefined : PREVIEW_LENGTH).map(describe);
  }

  /** A form uses the same template. */
  override _getFallbackTemplate(): string {
    return 'detail';
  }

  /** The log can have more comments than before, so its buttons aren't in the same place among the controls. */
  protected override findAgain({ className }: Element): HTMLElement | undefined {
    const [successor, ...others] = this.$(`button[class="${className}"]`).get();
    return others.length ? undefined : successor;
  }

  onExpandClick(): void {
    this.isListExpanded = !this.isListExpanded;
  }

  onSortClick(): void {
    this.isDescSort = !this.isDescSort;
    this.render();
  }

  /** Expands a comment that the list has shortened. */
  async onCommentClick({ currentTarget }: JQuery.TriggeredEvent): Promise<void> {
    const post = this.comments[Number(currentTarget.dataset.id)];
    const posts = await app.areas.loadForUser('posts');
    if (post && !this.disposed) posts?.showComment(createPost(this.model, { post }));
  }

  async onAddClick(): Promise<void> {
    const { model } = this;
    await writeComment(() => model, this.name, this.isEdit);
  }
}

/** The record and the field in which a comment is being written, as plain data. */
export interface OpenedComment {
  id?: string;
  field: string;
  isEdit: boolean;
}

/** The record data that the comment screen needs. */
function createPost({ id, module }: TarvoBean, attributes?: Attributes): TarvoBean {
  return app.data.createBean(module, { id, ...attributes });
}

/**
 * Lets the user write a comment on the record. The screen below can redraw its fields or close before the comment is saved,
 * so this doesn't use the field itself.
 */
async function writeComment(getRecord: () => TarvoBean, field: string, isEdit: boolean): Promise<void> {
  const { module, id } = getRecord();
  const posts = await app.areas.loadForUser('posts');
  const opened: OpenedComment = { id, field, isEdit };
  const options: CommentOptions = {
    async save(post) {
      const record = getRecord();
      const comment = addComment(record, field, { entry: String(post.get('value')), newId: post.newId });
      // A form saves the comment with the record.
      if (!isEdit) await saveComment(record, field, comment);
    },
    refuseEmpty() {
      const messages = app.lang.get('LBL_COMMENTLOG_ERROR_IS_EMPTY');
      app.alert.show(LINK, { level: 'error', messages, autoClose: true, closeable: true });
    },
    opening: { module, comment: opened },
  };
  posts?.writeComment(createPost(getRecord()), options);
}

/** Opens the screen for a comment again after the app has closed it and the one below. */
export async function continueComment(module: string, { id, field, isEdit }: OpenedComment): Promise<void> {
  const record = app.data.createBean(module, { id });
  // The screen below may only show its record later, or the user had already gone on to another one. A form that is gone has the
  // comment among its own unsaved values.
  const getRecord = () => findShown(record) ?? record;
  if (findShown(record) || !isEdit) await writeComment(getRecord, field, isEdit);
}

/** Finds the same record on the screen. That of a process has it in one of its parts. */
function findShown({ module, id }: TarvoBean): TarvoBean | undefined {
  const screen = app.controller.layoutManager.getRecordLayout()?.getMainView();
  const views = screen instanceof TarvoView ? screen.getAllViews() : [];
  return views.map(({ model }) => model).find((record) => record?.module === module && record.id === id);
}

/** Shows a new comment at once. */
function addComment(
  record: TarvoBean,
  field: string,
  { entry, newId }: { entry: string; newId?: string },
): TarvoBean {
  const now = app.date().formatServer();
  const comment = app.data.createRelatedBean(record, null, LINK, {
    entry,
    date_entered: now,
    date_modified: now,
    created_by_name: app.user.get('full_name'),
    created_by: app.user.id,
    _module: 'CommentLog',
    _link: LINK,
  });
  comment.newId = newId;
  record.getRecords(field)?.add(comment, { isWritten: true });
  return comment;
}

/** Saves a new comment, and removes it again if that fails. */
async function saveComment(record: TarvoBean, field: string, comment: TarvoBean): Promise<void> {
  // A comment can't conflict with other changes to the record, so the request sends no version.
  const options = { fields: [field], lastModified: undefined, handlesConflicts: true };
  // If the record is read meanwhile, the answer doesn't contain the comment yet.
  const keep = () => {
    const log = record.getRecords(field);
    if (!log?.get(comment) && !log?.get(comment.newId)) log?.add(comment, FROM_SERVER);
  };
  record.on(`change:${field}`, keep);
  const save = () => record.saveAsync(null, options);
  const saving = saveOnce(comment, { relate: true, fields: ['entry'] }, save);
  try {
    await saving.finally(() => record.off(`change:${field}`, keep));
  } catch (error) {
    record.getRecords(field)?.remove(comment);
    throw error;
  }
  // The server already had the comment.
  if (record.getRecords(field)?.hasDelta()) record.fetch();
}

function describe(record: TarvoBean): ShownComment {
  const { entry, created_by, created_by_name, created_by_link, date_entered } = record.attributes;
  const author = membersOf(created_by_link);
  const user = { module: 'Users', id: String(author.id), get: (name: string) => author[name] };
  const isVisible = author.id && app.acl.hasAccessToModel('view', user);
  const value = String(entry ?? '');
  return {
    value,
    tags: readMentions(value),
    authorName: String(created_by_name ?? ''),
    authorId: String((isVisible && author.id) || created_by || ''),
    enteredDate: String(date_entered ?? ''),
  };
}
