/*
 * Builds a copy of a model in which the fields of entities, views, graph connections and
 * definition blocks have types of the new target. The input isn't changed. It is a generator
 * because collections can be many: they are converted in slices, while the other parts are done in
 * one go at the end.
 */
import { mapSliced, type Sliced } from '../../common/breathe.ts';
import type { Definitions, TreeItem } from '../../model/field.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { textOf } from '../../model/objects.ts';
import { convertDifferences, convertFieldTypes, type TargetChange } from './convertTypes.ts';

/** Converts a model to another target, so that all its fields have types of that target. */
export function* convertTypesToTarget(change: TargetChange, model: Model): Sliced<Model> {
  // The item's id starts the path that a check for allowed types receives for its fields.
  const convertItem = <Item extends TreeItem>(item: Item): Item => ({
    ...item,
    ...(item.properties && { properties: convertFieldTypes(change, item.properties, [item.id]) }),
    ...(item.definitions && { definitions: convertBlock(item.definitions) }),
    ...(item.referenceDiff && { referenceDiff: convertDifferences(change, item.referenceDiff) }),
  });
  // Entities within a block need no step here, since convertFieldTypes converts their nested
  // definitions itself.
  const convertBlock = (block: Definitions): Definitions => ({
    ...block,
    ...(block.properties && { properties: convertFieldTypes(change, block.properties, [block.id]) }),
  });
  const { collections, views, graphConnections, definitions, externalDefinitions, vodaravoDefinitions } = model;
  const { dbVendor, dbVersion } = change.to.modelConfigJSON.model ?? {};

  // Parts that the model lacks stay absent instead of being added as undefined.
  return {
    ...model,
    appTarget: change.to.target.link,
    // The version belongs to the old database, and would hide properties of the new one.
    ...(model.appTarget !== change.to.target.link && {
      dbVendor: textOf(dbVendor),
      dbVersion: textOf(dbVersion),
    }),
    ...(collections && { collections: yield* mapSliced(collections, convertItem) }),
    ...(views && { views: mapList(views, convertItem) }),
    ...(graphConnections && { graphConnections: mapList(graphConnections, convertItem) }),
    ...(definitions && { definitions: convertBlock(definitions) }),
    ...(externalDefinitions && { externalDefinitions: convertBlock(externalDefinitions) }),
    ...(vodaravoDefinitions && { vodaravoDefinitions: convertBlock(vodaravoDefinitions) }),
  };
}
