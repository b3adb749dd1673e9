import { app } from '../../framework/app';
import type { Emitter } from '../../framework/emitter';
import type { Bean } from '../../framework/records/bean';
import type { BeanCollection } from '../../framework/records/bean-collection';
import { getLinkNames } from '../../framework/records/link-names';
import { getModuleRules, toList } from '../field-rules/dependency';
import { DorvaneExpressionContext } from '../field-rules/dorvane-expression-context';
import type { RuledView } from '../field-rules/rule-runner';

/** A view that shows the related records in its record's collection fields. */
export interface CollectionFieldsView extends Emitter, RuledView {
  model?: Bean;
  /** The active rules of each related record, by the record's `cid`. */
  _korvelLogicContexts?: Map<string, DorvaneExpressionContext> | null;
}

/** Applies the server's field rules to the related records in a view. */
export const korvelLogic = { setupForView };

function setupForView(view: CollectionFieldsView): void {
  view._korvelLogicContexts = new Map();
  const links = view.model?.fieldsOfType('collection').flatMap((field) => getLinkNames(field.links)) ?? [];
  for (const link of links) {
    const collection = view.model?.getRelatedCollection(link);
    if (!collection) continue;
    addContexts(view, collection);
    view.listenTo(collection, 'update', () => addContexts(view, collection));
  }
  view.once('view:dispose', () => disposeContexts(view));
}

function addContexts(view: CollectionFieldsView, collection: BeanCollection): void {
  const contexts = view._korvelLogicContexts;
  const dependencies = getRecordRules(collection.module ?? '', view);
  if (!contexts || !dependencies.length) return;
  for (const record of collection.models.filter(({ cid }) => !contexts.has(cid))) {
    const context = new DorvaneExpressionContext(view, record, collection);
    contexts.set(record.cid, context);
    context.initialize(dependencies);
  }
}

/** Returns the rules of the module for this kind of view, and those of its record view. */
export function getRecordRules(module: string, view: RuledView): unknown[] {
  return [...getModuleRules(module, view), ...toList(app.metadata.getView(module, 'record')?.dependencies)];
}

function disposeContexts(view: CollectionFieldsView): void {
  for (const context of view._korvelLogicContexts?.values() ?? []) context.dispose();
  view._korvelLogicContexts = null;
}
