import type { HelperOptions } from 'handlebars';
import Handlebars from 'handlebars/runtime';
import $ from 'jquery';
import { isString } from 'lodash-es';
import { app } from '../../framework/app';
import { componentHelpers as frameworkHelpers } from '../../framework/components/helpers/component-helpers';
import { takeOptions } from '../../framework/components/helpers/helper-options';
import type { ViewField } from '../../framework/metadata/metadata-types';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { ContainerView } from '../container/container-view';
import type { TarvoView } from '../tarvo-view';

/** Helpers that put views, fields and list items into a template. */
export const componentHelpers = { childViews, fieldByName, listItems };

/** Placeholders for a container's children: the named ones, or all. The container renders the children there. */
function childViews(this: ContainerView, ...args: unknown[]): Handlebars.SafeString {
  const { data } = takeOptions(args);
  const container: ContainerView = data.root;
  const ids = args.length ? args.filter(isString) : this._viewDefs.map(({ viewId = '' }) => viewId);
  const holders = ids.map((id) => {
    const { el, cid } = container.createViewById(id);
    const $holder = $(el.cloneNode()).attr('view-cid', cid).addClass('view-holder-hide');
    return $holder.prop('outerHTML');
  });
  return new Handlebars.SafeString(holders.join(''));
}

/** Fields that all records have, but that the server's metadata hardly describes. */
const OWN_FIELDS: Record<string, ViewField> = {
  my_favorite: { name: 'my_favorite', type: 'favorite' },
  following: { name: 'following', type: 'follow' },
};

interface FieldPlace {
  view?: TarvoView;
  model?: TarvoBean;
}

/** The placeholder for a new field, which is given by name or by definition. */
function fieldByName(
  this: TarvoView,
  field: string | ViewField | undefined,
  place: FieldPlace | undefined,
  options: HelperOptions,
): unknown {
  if (!field) return '';
  const definition = isString(field) ? { ...(OWN_FIELDS[field] ?? { name: field }) } : { ...field };
  const { fieldTypeMap } = app.metadata;
  const type: string | undefined = options.hash.type ?? fieldTypeMap[definition.type ?? ''];
  if (type) definition.type = type;
  const view = options.hash.view ?? place?.view ?? this;
  const model = definition.model ?? place?.model;
  return frameworkHelpers.field.call(definition, view, { ...options, hash: { ...options.hash, model } });
}

type ItemDataProvider = NonNullable<typeof app.listItemDataProviders.storage.ListItem>;
type ItemList = Parameters<ItemDataProvider['prepareItemData']>[1];

/** The items of a list, one per record. */
function listItems(records: TarvoBean[], list: ItemList, options: HelperOptions): Handlebars.SafeString {
  const { storage } = app.listItemDataProviders;
  const items = records.map((record) => {
    const provider = storage[list.getListItemDataProvider(record)] ?? storage.ListItem;
    const data = provider?.prepareItemData(record, list, options);
    return frameworkHelpers.partial(list.getListItemTpl(record), data, options);
  });
  return new Handlebars.SafeString(items.join(''));
}
