/*
 * Adds a sort direction to a dropdown whose selection works as in EnumField. The direction is kept
 * in sortDirection, not in the model: initialize takes it from the definition, a click reverses it
 * and passes it to the definition's handler, if there is one.
 */
import { isFunction } from 'lodash-es';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { FieldOptions } from '../../framework/components/field';
import { EnumField } from '../enum/enum-field';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    'enum-sortable': typeof EnumSortableField;
  }
}

/** Selects the sort field of a list, with a button that reverses the order. */
export class EnumSortableField extends EnumField {
  defaultSortDirection = 'desc';
  sortDirection = '';

  override events(own?: DomEvents): DomEvents {
    return super.events({ 'click .box__filter': this._onSortingClick, ...own });
  }

  override initialize(options: FieldOptions): void {
    super.initialize(options);
    // Only a missing or null sort order falls back to the default.
    this.sortDirection = String(this.def.defaultSortOrder ?? this.defaultSortDirection);
  }

  override onAfterRender(): void {
    super.onAfterRender();
    this.$el.addClass('field-sortable');
    // Rendering can bring fresh markup, so the icon and its label are set again from the stored
    // direction.
    this._updateSortIcons(this.sortDirection);
  }

  _updateSortIcons(direction: string): void {
    this.$('.filter__item').removeClass(['asc', 'desc']).addClass(direction);
    const label = direction === 'asc' ? 'LBL_MOBILE_ASCENDING' : 'LBL_MOBILE_DESCENDING';
    this.$('.box__filter').attr('aria-label', app.lang.get(label));
  }

  _onSortingClick(): void {
    // A direction other than 'desc', even an empty one, turns into 'desc'.
    this.sortDirection = this.sortDirection === 'desc' ? 'asc' : 'desc';
    this._updateSortIcons(this.sortDirection);
    const { sortOrderHandler } = this.def;
    if (isFunction(sortOrderHandler)) sortOrderHandler(this.sortDirection);
  }
}
