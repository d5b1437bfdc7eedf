import type { Sliced } from '../../common/breathe.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { withChanges } from '../../model/objects.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { settleManyOwners } from '../../modelling/edits/settleLinks.ts';
import { withoutObjects } from '../../modelling/edits/withoutObjects.ts';
import { getParentIds } from '../../modelling/entities/nesting.ts';
import { settleReferences } from './settleReferences.ts';
import { withoutUnusedDefinitions } from './unusedDefinitions.ts';

interface Merged {
  readonly target: TargetConfigs;
  /** With all objects that either side has. */
  readonly model: Model;
  /** Those of them that weren't chosen. */
  readonly gone: ReadonlySet<Id>;
  readonly sides: readonly Model[];
}

/** Lets items say of each other what is true in the merged model, and lead to nothing that isn't in it. */
export function* settleMerged({ target, model, gone, sides }: Merged): Sliced<Model> {
  const nested = forgetFormerChildren(model);
  const reduced = gone.size > 0 ? withoutObjects(target, clearEnds(nested, gone), gone) : nested;
  yield;
  const resolved = settleReferences({ target, model: reduced, sources: [...sides].toReversed() });
  yield;
  const owners = [...(resolved.collections ?? []), ...(resolved.views ?? [])].map(({ id }) => id);
  return withoutUnusedDefinitions(yield* settleManyOwners({ target, model: resolved }, owners), sides);
}

/** Who is nested in whom is said by the children. Their parents repeat it. */
const forgetFormerChildren = (model: Model): Model => {
  const { collections } = model;
  const isNested = (id: Id, parentId: Id): boolean => {
    const child = indexById(collections).get(id);
    return child !== undefined && getParentIds(child).includes(parentId);
  };
  const forget = (entity: Entity): Entity => {
    const childCollection = entity.childCollection?.filter((id) => isNested(id, entity.id));
    return childCollection?.length === entity.childCollection?.length ? entity : { ...entity, childCollection };
  };
  return withChanges(model, { ...(collections && { collections: mapList(collections, forget) }) });
};

/** A relationship that was kept stays without the entity that wasn't: a person can give it another one. */
const clearEnds = (model: Model, gone: ReadonlySet<Id>): Model => {
  const clear = (relationship: RelationshipRecord): RelationshipRecord => {
    const { id, parentCollection = '', childCollection = '' } = relationship;
    if (gone.has(id)) return relationship;
    return withChanges(relationship, {
      ...(gone.has(parentCollection) && { parentCollection: '', parentField: [] }),
      ...(gone.has(childCollection) && { childCollection: '', childField: [] }),
    });
  };
  return withChanges(model, {
    ...(model.relationships && { relationships: mapList(model.relationships, clear) }),
  });
};
