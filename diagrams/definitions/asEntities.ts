import { rememberLast } from '../../common/memoize.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Document } from '../../model/document.ts';
import type { IdPath } from '../../model/ids.ts';
import type { ErdDefinitionsLayout, ErdLayout } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import { omit, pick } from '../../model/objects.ts';
import type { SelectedItem } from '../../model/selectedItem.ts';
import { indexById } from '../../model/indexById.ts';
import { fieldCategories } from '../../model/itemKinds.ts';
import { getItemCategory } from '../../modelling/itemCategory.ts';
import { beginsWith } from '../../modelling/itemPaths.ts';
import { getItemByPath, isReference } from '../../modelling/navigation.ts';
import { getDrawnDefinitions } from '../../modelling/references/usage.ts';
import { findReferenceLines } from '../scene/referenceLines.ts';

/**
 * Converts a model for the diagram of definitions, in which these appear as entities. All functions that measure,
 * arrange, paint and move boxes can then be used for that diagram, too.
 */
export const showDefinitionsAsEntities = <Source extends Document & { readonly target: TargetConfigs }>(
  source: Source,
): Source => ({
  ...source,
  model: toModel(source.target, source.model),
  layout: toLayout(source.layout),
  drawsReferences: true,
});

/**
 * Adds relationships for references when boxes are arranged, so that definitions are placed near those that refer to
 * them.
 */
export const withReferencesAsLinks = (model: Model): Model => ({
  ...model,
  relationships: [...(model.relationships ?? []), ...findReferenceLines(model.collections)],
});

const toModel = rememberLast((target: TargetConfigs, model: Model): Model => ({
  ...omit(model, ['buckets', 'views', 'graphConnections', 'diagramViews']),
  collections: getDrawnDefinitions(target, model).collections,
}));

const noBoxes: readonly never[] = [];
const noDiagram: ErdDefinitionsLayout = { entities: noBoxes, erd: noBoxes, decorativeSymbols: noBoxes };

export const toLayout = rememberLast((layout: ErdLayout): ErdLayout => {
  const { erd, decorativeSymbols, displayOptions } = layout.erdDefinitions ?? noDiagram;
  const shared = omit(layout, ['erdDefinitions', 'graphView', 'diagramViews', 'displayOptions']);
  return { ...shared, erd, decorativeSymbols, buckets: noBoxes, ...(displayOptions && { displayOptions }) };
});

/** Converts the layout back after the one from `showDefinitionsAsEntities` was changed. */
export const restoreDefinitionsLayout = (layout: ErdLayout, changed: ErdLayout, rootPath: IdPath): ErdLayout => {
  const { erd, decorativeSymbols, displayOptions } = changed;
  const shared = { ...layout, ...pick(changed, ['options', 'collapsedNodes', 'expandCollections']) };
  const before = layout.erdDefinitions ?? noDiagram;
  const isSame =
    erd === before.erd && decorativeSymbols === before.decorativeSymbols && displayOptions === before.displayOptions;
  if (isSame) return shared;

  const entities = [...erd, ...decorativeSymbols].map(({ id }) => id);
  const own = { entities, erd, decorativeSymbols, rootPath, ...(displayOptions && { displayOptions }) };
  return { ...shared, erdDefinitions: { ...before, ...own } };
};

/** Returns the item with which the diagram represents a definition or one of its fields. All others stay the same. */
export const toItemOfDiagram = (model: Model, item: SelectedItem, rootPath: IdPath): SelectedItem => {
  const { category, path } = item;
  if (path.length <= rootPath.length || !beginsWith(path, rootPath)) return item;

  const below = path.slice(rootPath.length);
  const isBox = below.length === 1 || (below.length === 2 && isReference(getItemByPath(model, path.slice(0, -1))));
  return isBox ? { category: 'collection', path: below.slice(0, 1) } : { category, path: below };
};

/** The reverse of `toItemOfDiagram`. The canvas represents the item that contains the definitions. */
export const toItemOfModel = (model: Model, item: SelectedItem, rootPath: IdPath): SelectedItem => {
  const { category, path: below } = item;
  const isOwn = ['model', 'collection', 'reference'].includes(category) || fieldCategories.has(category);
  if (!isOwn || below[0] === model.id || indexById(model.collections).has(below[0] ?? '')) return item;

  const path = [...rootPath, ...below];
  const { ref } = (below.length === 1 && getItemByPath(model, path)) || {};
  return ref ? { category: 'referenceRoot', path: [...path, ref] } : { category: getItemCategory(model, path), path };
};
