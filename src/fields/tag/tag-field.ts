/*
 * Shows the tags of a record as a list whose entries can be opened, added and deleted. Reading
 * goes through one helper that normalizes and sorts the stored value, so the position of a tapped
 * entry means the same tag in each method. Changes are written to the model as a new list.
 */
import { sortBy } from 'lodash-es';
import { checkConnection } from '../../app/utils/connection';
import { normalizeTagFilterDef, type SelectedTag } from '../../app/utils/records';
import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { pick } from '../../ui/pick';
import { getCurrentField } from '../base/current-field';
import type { ListText } from '../list-text';
import { SelectableListField } from '../selectable/selectable-list-field';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    tag: typeof TagField;
  }
}

/** The tags of a record, in alphabetical order. */
export class TagField extends SelectableListField {
  static override listText?: ListText = (value) =>
    readTags(value)
      .map(({ name }) => name)
      .join(', ');

  override initActions(): void {
    // The base method creates the actions, so it has to run before the label is set.
    super.initActions();
    if (this.actions.addAction) this.actions.addAction.label = 'LBL_TAG_ADD';
  }

  override format(value: unknown): unknown {
    // Entries are drawn in this sorted order, and the positions passed to the tap and delete
    // methods refer to it.
    return readTags(value);
  }

  override async addActionClick(): Promise<void> {
    const records = await pick({
      screen: 'tag-selection',
      module: 'Tags',
      title: app.lang.get('LBL_TAG_ADD'),
      excludeRecords: readTags(this.model.get(this.name)),
    });
    // The field may have been replaced while the picker was open, so the current one takes the
    // tags.
    if (records) getCurrentField(this)?._addSelectedTags(records);
  }

  /** Adds the selected tag, unless the record already has one with the same name. */
  _addSelectedTags([chosen]: TarvoBean[]): void {
    const tags = readTags(this.model.get(this.name));
    const [added] = normalizeTagFilterDef(chosen?.attributes);
    // The comparison uses name_lower, so tags whose shown names differ only there still count as
    // the same. Without a usable choice nothing changes.
    if (!added || tags.some((tag) => tag.name_lower === added.name_lower)) return;
    this.model.set(this.name, readTags([...tags, added]));
  }

  override onItemDelete(index: number): void {
    // The position counts in the sorted list, not in the stored one, so the value must be sorted
    // again before the entry is left out.
    this.model.set(
      this.name,
      readTags(this.model.get(this.name)).filter((_tag, position) => position !== index),
    );
  }

  /** Shows the other records with this tag. Only the server knows them. */
  override onItemClick(index: number): void {
    const tag = readTags(this.model.get(this.name))[index];
    const view = app.componentRegistry.getViewClass({ baseType: 'list', module: 'Search' });
    // While editing, a tap on a tag leads nowhere, so the user stays in the form. The connection
    // is checked last, only when the search could otherwise open.
    if (this.isEdit || !tag || !view || !checkConnection()) return;
    app.controller.loadScreen({
      view,
      module: 'Search',
      mixed: true,
      isDynamic: true,
      fullScreen: true,
      initOptions: { tagFilter: [tag] },
      headerConfig: {
        back: true,
        title: app.lang.get('LBL_MOBILE_GLOBAL_SEARCH'),
        mainMenu: true,
        rightMenu: true,
        search: true,
      },
      returnsWithBack: true,
    });
  }
}

/**
 * Returns a new array, because sortBy leaves its input as it is. The list in the model is
 * therefore not reordered by reading it.
 */
function readTags(value: unknown): SelectedTag[] {
  return sortBy(normalizeTagFilterDef(value), 'name_lower');
}
