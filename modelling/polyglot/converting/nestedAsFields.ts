import { checkFeature } from '../../../config/features/features.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Field } from '../../../model/field.ts';
import { getAssociatedId, type Id, type IdPath, withIdsOf } from '../../../model/ids.ts';
import type { Model } from '../../../model/model.ts';
import { omit } from '../../../model/objects.ts';
import { mapProperties } from '../../../model/treeWalks.ts';
import { convertEntityToField } from '../../convert/references.ts';
import type { ModelOfTarget } from '../../edits/modelOfTarget.ts';
import { getParentIds, groupByParent } from '../../entities/nesting.ts';
import { renewIds } from '../../items/duplicate.ts';
import { getChoice, getSubschema } from '../../items/newFields.ts';
import { resetCompositeKey, resetPrimaryKey } from '../../keys/fieldKeys.ts';
import { replaceFieldPaths } from '../../paths/rewritePaths.ts';
import { createReplacer } from './fitReferences.ts';

/**
 * Turns nested entities into fields of the entity at their root, and updates everything that led to them. They become
 * alternatives of a choice if the target has choices. A field keeps the id of its entity, and new items around it get
 * ids made from that, so that a derived model finds them again.
 */
export const convertChildEntitiesToFields = ({ target, model }: ModelOfTarget, to: TargetConfigs): Model => {
  const { collections = [], relationships = [], views = [] } = model;
  const children = groupByParent(collections);
  if (children.size === 0) return model;

  const folding: Folding = {
    target,
    children,
    asChoice: !checkFeature(to, 'disableChoices'),
    resolve: createReplacer({ target, model, isReplaced: ({ refType }) => refType === 'internal' }),
    paths: new Map(),
  };
  const folded = collections.map((entity) => {
    const isNested = getParentIds(entity).some((id) => children.has(id));
    if (isNested || !children.has(entity.id)) return entity;
    const place = { path: [entity.id], above: [entity.id], isCopy: false, budget: { copies: mostCopies } };
    return omit(withChildren(folding, entity, place), ['childCollection']);
  });
  const { paths } = folding;
  const toRoot = (id: Id | undefined): Id | undefined => paths.get(id ?? '')?.[0] ?? id;
  const rooted = {
    ...model,
    collections: folded.filter(({ id }) => !paths.has(id)),
    relationships: relationships.map((each) => ({
      ...each,
      parentCollection: toRoot(each.parentCollection),
      childCollection: toRoot(each.childCollection),
    })),
    views: views.map((view) => (paths.has(view.viewOn ?? '') ? { ...view, viewOn: toRoot(view.viewOn) } : view)),
  };

  return replaceFieldPaths(
    target,
    rooted,
    [...paths].map(([id, newPath]) => ({ oldPath: [id], newPath })),
  );
};

/** Entities with several parents are copied to each of them, so the copies are limited. */
const mostCopies = 1000;

interface Folding {
  readonly target: TargetConfigs;
  readonly children: ReadonlyMap<Id, readonly Entity[]>;
  readonly asChoice: boolean;
  readonly resolve: (entity: Entity) => Entity;
  /** The new paths of the entities. */
  readonly paths: Map<Id, IdPath>;
}

interface Place {
  readonly path: IdPath;
  /** The entities above this one. In a damaged file, entities may be nested in a circle. */
  readonly above: readonly Id[];
  /** An entity is copied to all parents but its main one. */
  readonly isCopy: boolean;
  readonly budget: { copies: number };
}

const withChildren = (folding: Folding, parent: Entity, place: Place): Entity => {
  const { target, asChoice, paths } = folding;
  const { properties: own = [] } = parent;
  const choiceId = getAssociatedId('nested entities', parent.id);

  const fields = (folding.children.get(parent.id) ?? []).flatMap((child): readonly Field[] => {
    const isCopy = place.isCopy || paths.has(child.id) || (child.parentCollection || parent.id) !== parent.id;
    if (place.above.includes(child.id) || (isCopy && (place.budget.copies -= 1) < 0)) return [];

    const subschemaId = getAssociatedId('nested entity', child.id);
    const path = [...place.path, ...(asChoice ? [choiceId, subschemaId] : []), child.id];
    if (!isCopy) paths.set(child.id, path);
    const entity = withChildren(folding, folding.resolve(child), {
      ...place,
      path,
      above: [...place.above, child.id],
      isCopy,
    });
    const create = () => convertEntityToField({ target, entity, id: child.id, siblings: own });
    const field = resetCompositeKey(resetPrimaryKey(withIdsOf(child.id, create)));
    const whole = asChoice ? toAlternative(target, field, subschemaId) : field;
    return [isCopy && !place.isCopy ? withOwnIds(whole, parent.id) : whole];
  });

  if (!asChoice || fields.length === 0) return { ...parent, properties: [...own, ...fields] };

  // Schemas don't list the properties of their alternatives among their own.
  const choice = {
    ...getChoice(target, 'oneOf', choiceId),
    properties: [...fields, getNoneOfOthers(target, parent.id)],
  };
  return { ...parent, additionalProperties: true, properties: [...own, choice] };
};

/** An alternative holds only the entity's field, which is required. The fields of the parent stand beside it. */
const toAlternative = (target: TargetConfigs, field: Field, id: Id): Field => ({
  ...getSubschema({ target, id, data: { additionalProperties: true } }),
  properties: [{ ...field, required: true }],
});

/** An alternative for parents without any of these fields: the empty "not" stands for all other alternatives. */
const getNoneOfOthers = (target: TargetConfigs, parentId: Id): Field => ({
  ...getSubschema({
    target,
    id: getAssociatedId('no nested entity', parentId),
    data: { additionalProperties: true, displayName: 'none of these' },
  }),
  properties: [getChoice(target, 'not', getAssociatedId('none of the nested entities', parentId))],
});

const withOwnIds = (field: Field, parentId: Id): Field => {
  const [noted = field] = mapProperties([field], (each) => ({
    ...each,
    quorvelanMeta: { vodaravoOriginalReferenceId: each.id, ...each.quorvelanMeta },
  }));
  return renewIds(noted, { createId: (id) => getAssociatedId(id, parentId) }).item;
};
