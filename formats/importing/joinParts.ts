/*
 * Joins one file's parts to the model, from the outside in: containers are decided first, parts
 * are moved to the containers they will end up in, and only then are objects, relationships,
 * diagram views and the model's own properties joined. Each step takes the model the last one
 * returned, while `model` stays as it was before anything was emptied or joined, for comparison.
 * Notes and id pairs travel beside it in `joining`, whose lists, sets and `idMap` are changed in
 * place, so the order of the steps matters.
 */
import { mapBreathing } from '../../common/breathe.ts';
import type { Container } from '../../model/container.ts';
import type { DiagramView } from '../../model/diagramView.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { takeDefinitionsAlong } from '../../modelling/edits/carryDefinitions.ts';
import { getItemPathById } from '../../modelling/fieldIndex.ts';
import { findAllReferences } from '../../modelling/references/allReferences.ts';
import { createNameChecker } from '../../modelling/names/uniqueNames.ts';
import type { ModelParts } from '../reading/reader.ts';
import type { Decision } from './conflicts.ts';
import { decideContainers, type ObjectDecisions } from './decideObjects.ts';
import { withOriginOf } from './derivedEntities.ts';
import { freeConstraintNames } from './freeConstraintNames.ts';
import { createIdReplacer, type Joining } from './joining.ts';
import { emptyContainers, joinObjects } from './joinObjects.ts';
import { joinRelationships } from './joinRelationships.ts';
import { keepEditsOfRecord } from './keepEdits.ts';
import { decideWithOwnContent } from './leaveDefinitions.ts';
import { joinValues } from './joinItems.ts';
import { pairParts } from './pairParts.ts';
import { listKnownRelationships, listLostRelationships } from './noteStatements.ts';
import { fitIntoContainers, redirectToDefinitionFolder, moveToContainers } from './placeParts.ts';

/**
 * Adds the parts of one file to the model. What items repeat of each other isn't updated yet.
 * @returns also the parts with the content that the model has in place, which are still to be noted
 */
export const joinParts = async (
  before: Model,
  parts: ModelParts,
  joining: Joining,
): Promise<{ readonly joined: Model; readonly opened: ModelParts }> => {
  const containers = await decideContainers(before, parts, joining);
  const placed = placeParts(before, parts, containers, joining);
  // A container that is new or merged yields an empty list here, which `flatMap` drops, so only
  // ids of model containers to be replaced remain.
  const replacedIds = new Set(
    containers.flatMap(({ existing, strategy }) => (strategy === 'replace' && existing?.id) || []),
  );
  // This copy is shallow: what later steps add to its lists, sets or `idMap` also reaches
  // `joining`.
  const replacing = { ...joining, replacedIds };
  const { model, decided, opened, followed } = await decideWithOwnContent(before, placed, replacing);
  const decisions = { containers, ...decided };
  // The result isn't used, so what pairing finds reaches the next steps only through the objects
  // passed in.
  await pairParts(model, followed, decisions, replacing);

  // Relationships with a known id are neither added nor used to lengthen a shorter one. When a
  // container is replaced, the set is empty, so that nothing is held back for that reason.
  const knownIds = replacedIds.size > 0 ? new Set<Id>() : listKnownRelationships(model, opened, joining);
  const emptied = emptyContainers(model, decisions, replacing);
  const withObjects = withDefinitionsOfObjects(await joinObjects(emptied, decisions, joining), decisions, joining);
  const readIds = new Set(decisions.entities.map(({ item, existing = item }) => existing.id));
  const joined = freeConstraintNames(joining.target, withObjects, readIds);
  // Whether ids need replacing is settled once, here, by `idMap` being blank or not. Created
  // before the pairing, the replacer could skip its work for good.
  const replaceIds = createIdReplacer(model, joining);
  const own = indexById(model.relationships);
  const toOwn = (read: RelationshipRecord): RelationshipRecord => {
    // Ids come first, because `own` is keyed by those of the model.
    const relationship = replaceIds(read);
    return withOriginOf(own.get(relationship.id), relationship);
  };
  const relationships = await mapBreathing(followed.relationships, toOwn, joining.breathe);
  const related = joinRelationships(
    joined,
    { relationships, graphConnections: replaceIds(opened.graphConnections) },
    { ...joining, knownIds },
  );
  // Those of a replaced table are gone.
  const left = model.relationships?.filter(({ id }) => indexById(related.relationships).has(id)) ?? [];
  if (joining.isOfDatabase && joining.isWhole)
    joining.kept.push(...listLostRelationships({ ...model, relationships: left }, opened, joining));
  const shown = withDiagramViews(related, placed.diagramViews?.map(replaceIds));
  const ofModel = { own: model, read: replaceIds(placed.modelProperties ?? {}) };
  const { read: modelProperties } = keepEditsOfRecord(model, ofModel, joining);
  return { joined: joinValues(shown, modelProperties), opened };
};

/** What an object's schema says of a definition of the model may refer to the object's own ones. They go along then. */
const withDefinitionsOfObjects = (model: Model, { definitions }: ObjectDecisions, { target }: Joining): Model =>
  definitions.reduce((changed, { item, existing }) => {
    const isOfObject = findAllReferences(item).some(({ reference }) => reference.refType === 'internal');
    // Searches `changed` and not the first model, as an earlier round may have moved definitions.
    // An empty path leaves the model as it is.
    const path =
      existing && isOfObject ? getItemPathById(existing.id, changed.definitions && [changed.definitions]) : [];
    return path.length > 0 ? takeDefinitionsAlong(target, changed, [changed.id, ...path]) : changed;
  }, model);

/** Moves the parts to where their objects will be: into containers of the model, or those that replace them. */
const placeParts = (
  model: Model,
  parts: ModelParts,
  containers: readonly Decision<Container>[],
  { target, idMap }: Joining,
): ModelParts => {
  const successors = new Map(containers.map(({ item, existing = item }) => [item.id, existing.id]));
  // A decision about the container wins over `idMap`, and an id found in neither stays the same.
  const moved = moveToContainers(parts, (id) => successors.get(id ?? '') ?? idMap[id ?? ''] ?? id);
  // A merged container keeps the model's content, any other takes the file's, but under the id of
  // the one it replaces.
  const keyHolders = containers.map(({ item, existing = item, strategy }) =>
    strategy === 'merge' ? existing : { ...item, id: existing.id },
  );
  return redirectToDefinitionFolder(target, model, fitIntoContainers(target, moved, keyHolders));
};

/**
 * A view that shows some of the same objects under the same name counts as the same one, and gets the additional
 * objects.
 */
const withDiagramViews = (model: Model, views: readonly DiagramView[] = []): Model => {
  const known = [...(model.diagramViews ?? [])];
  const nameApart = createNameChecker({ fieldKeyword: 'name', siblings: known });
  for (const view of views) {
    const { name, entities = [] } = view;
    // Both the name and a shared entity are needed. Without a match the index is -1, `own` is
    // undefined, and the view is added under a free name.
    const index = known.findIndex((own) => own.name === name && own.entities?.some((id) => entities.includes(id)));
    const own = known[index];
    // With a and b in the model's view, a read one with b and c gives three members, more than
    // two, so c is added. One with only b gives two, and nothing changes.
    const members = new Set([...(own?.entities ?? []), ...entities]);
    if (!own) known.push({ ...view, name: nameApart(name) });
    else if (members.size > (own.entities?.length ?? 0)) known[index] = { ...own, entities: [...members] };
  }
  return views.length > 0 ? { ...model, diagramViews: known } : model;
};
