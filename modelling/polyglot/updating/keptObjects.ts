import type { Definition, TreeItem } from '../../../model/field.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { getTopItems } from '../../../model/modelParts.ts';
import { isBlank } from '../../../model/objects.ts';
import { getFieldPaths } from '../../../model/relationship.ts';
import { collectIds, replaceIdsByMap } from '../../../model/replaceIds.ts';
import { findAllReferences } from '../../references/allReferences.ts';
import { relationshipsOf } from '../../relationships/relationshipsOf.ts';
import { takeOver } from '../breakLink.ts';
import { hasOwnPipeline } from '../../views/ownPipeline.ts';
import { findDerivedObjects, getDefinitionsOf, getOriginId, listObjectIds, type ObjectDefinition } from '../links.ts';
import { collectItemIds, findIdsOfKept } from '../separateObjects.ts';
import { listOffered } from '../source.ts';
import { listOwnWork } from './ownWork.ts';
import { createPlaceFinder } from './places.ts';
import { findAddedIds, type UpdateRequest } from './plan.ts';

/**
 * The definitions whose objects stay as they are, although the source has changed or lost them: those that a person has
 * left so before, and lost ones on which a team has worked, unless all that work moves to where the source has the
 * items now. A window offers to let them go; a command doesn't.
 */
export const findKept = (request: UpdateRequest): ReadonlySet<Id> => {
  const { model, source, chosen } = request;
  const derivedObjects = findDerivedObjects(model);
  // Whoever chooses what was left out has decided anew.
  const kept = new Set((source.link.keptIds ?? []).filter((id) => derivedObjects.has(id) || !chosen?.has(id)));
  const offered = new Set(listObjectIds(source.model));
  for (const id of source.link.lostIds ?? []) if (!offered.has(id)) kept.add(id);
  const lost = listLost(request).filter(({ id }) => !kept.has(id));
  if (lost.length === 0) return kept;

  const addedIds = findAddedIds(request);
  const present = listOffered(model, source).filter(({ id }) => derivedObjects.has(id) || addedIds.has(id));
  const find = createPlaceFinder(model, withDefinitions(model, present));
  const linked = findLinkedFromHere(model);
  for (const { id, definitionEntityType } of lost) {
    const paths = (derivedObjects.get(id) ?? []).flatMap((object) => [
      ...listOwnWork(model, object).map(({ path }) => path),
      ...(linked.get(object.id) ?? []).map(([, ...below]) => below),
    ]);
    const isMoved = (path: IdPath): boolean =>
      // What is said of a model definition goes to where the source now has something else in its place.
      find(path) !== undefined || (definitionEntityType === 'modelDefinition' && listUses(model, id).some(find));
    if (!paths.every(isMoved)) kept.add(id);
  }
  return kept;
};

/**
 * Those of the kept objects that stay derived. Without a trace of it in the source, an object waits as it is, and
 * follows the source again once that brings it back: a file may only have lost it for a night.
 */
export const findWaiting = ({ model, source }: UpdateRequest, kept: ReadonlySet<Id>): readonly Id[] => {
  const offered = new Set(listObjectIds(source.model));
  const present = collectIds(getTopItems(source.model));
  const joined = Map.groupBy(
    getDefinitionsOf(model, source.link).flatMap((definition) => {
      const { id, parentCollection, childCollection } = definition;
      return [parentCollection, childCollection].map((end) => ({ id, end }));
    }),
    ({ end }) => end,
  );
  const isWithoutTrace = (definition: ObjectDefinition): boolean =>
    [...collectItemIds(definition, new Set())].every((id) => !present.has(id)) &&
    (joined.get(definition.id) ?? []).every(({ id }) => !offered.has(id));
  const definitions = indexById(getDefinitionsOf(model, source.link));

  return [...kept].filter((id) => {
    const definition = definitions.get(id);
    return offered.has(id) || (definition !== undefined && isWithoutTrace(definition));
  });
};

const listLost = ({ model, source, skipped }: UpdateRequest): readonly ObjectDefinition[] => {
  const offered = new Set(listObjectIds(source.model));
  return getDefinitionsOf(model, source.link).filter(({ id }) => !offered.has(id) && !skipped?.has(id));
};

const withDefinitions = (model: Model, properties: readonly Definition[]): Model => ({
  ...model,
  vodaravoDefinitions: { id: '', type: 'definitions', ...model.vodaravoDefinitions, properties },
});

const listUses = (model: Model, definitionId: Id): readonly IdPath[] =>
  (model.vodaravoDefinitions?.properties ?? []).flatMap((definition) =>
    findAllReferences(definition).flatMap(({ reference, path }) => (reference.ref === definitionId ? [path] : [])),
  );

/** What the relationships and views that were made or changed in the derived model lead to, by its objects. */
const findLinkedFromHere = (model: Model): ReadonlyMap<Id, readonly IdPath[]> => {
  const isOfTeam = (each: object): boolean =>
    !getOriginId(each as TreeItem) || listOwnWork(model, each as TreeItem).length > 0;
  const drawn = (model.relationships ?? []).filter(isOfTeam);
  // A view with a query of its own tells that it has lost its table.
  const shown = (model.views ?? []).filter((view) => !hasOwnPipeline(view) && isOfTeam(view));
  return Map.groupBy(
    [
      ...drawn.flatMap(({ parentField, childField }) => [...getFieldPaths(parentField), ...getFieldPaths(childField)]),
      ...shown.flatMap(({ viewOn = '' }) => {
        const origin = indexById(model.collections).get(viewOn)?.ref;
        return origin ? [[viewOn, origin]] : [];
      }),
    ],
    ([id = '']) => id,
  );
};

/**
 * Makes the kept objects that the source has lost the model's own, with their relationships. Those that the source still
 * has between other entities are removed, since the update adds them again.
 */
export const takeOverKept = (request: UpdateRequest): Model => {
  const { target, model, source, kept } = request;
  const lost = listLost(request).filter(({ id }) => kept?.has(id));
  if (lost.length === 0) return model;

  const derivedObjects = findDerivedObjects(model);
  const objects = lost.flatMap(({ id }) => derivedObjects.get(id) ?? []);
  const joining = new Set(
    objects.flatMap(({ id }) => relationshipsOf(model, id)).flatMap((each) => getOriginId(each) ?? []),
  );
  const offered = indexById(source.model.relationships);
  const isRenewed = (id: Id = ''): boolean => joining.has(id) && offered.has(id);
  const { vodaravoDefinitions: block, relationships } = model;
  const remaining: Model = {
    ...model,
    ...(relationships && { relationships: relationships.filter((each) => !isRenewed(getOriginId(each))) }),
    ...(block && {
      vodaravoDefinitions: { ...block, properties: block.properties?.filter(({ id }) => !isRenewed(id)) },
    }),
  };
  const known = getDefinitionsOf(remaining, source.link);
  const taken = takeOver(
    { target, model: remaining },
    known.filter(({ id }) => indexById(lost).has(id) || joining.has(id)),
  );

  // Fields keep their ids, which identify them in comparisons, but the source may have them in other objects now.
  const own = getTopItems(taken).filter(({ id }) => indexById(objects).has(id));
  const idMap = findIdsOfKept({ kept: own, taken: getTopItems(source.model) });
  return isBlank(idMap) ? taken : replaceIdsByMap(idMap, taken);
};
