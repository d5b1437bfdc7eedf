import type { TargetConfigs } from '../../../config/target.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { getItemById } from '../../../modelling/fieldIndex.ts';
import { withoutObjects } from '../../../modelling/edits/withoutObjects.ts';

/** If somebody has cut an entity out of the file, it is removed from everywhere else, as in the window. */
export const removeLostEntities = (model: Model, target: TargetConfigs): Model => {
  const { collections = [], views = [], relationships = [] } = model;
  const named = [
    ...relationships.flatMap(({ parentCollection, childCollection }) => [parentCollection, childCollection]),
    ...views.map(({ viewOn }) => viewOn),
    ...collections.flatMap(({ parentCollection, parentCollections = [], childCollection = [] }) => [
      parentCollection,
      ...parentCollections,
      ...childCollection,
    ]),
  ];
  const known = indexById(collections);
  const lost = new Set(named.filter((id): id is Id => Boolean(id) && !known.has(id as Id)));
  // Relationships may also join definitions.
  for (const id of lost) if (getItemById(model, id)) lost.delete(id);

  return lost.size > 0 ? withoutObjects(target, model, lost) : model;
};
