import { mapBreathing } from '../../common/breathe.ts';
import type { Container } from '../../model/container.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import type { View } from '../../model/view.ts';
import { listEntitiesAndViews } from '../../model/modelParts.ts';
import { isStructureType } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getObjectName } from '../../modelling/labels/objectName.ts';
import type { PathChange } from '../../modelling/paths/rewritePaths.ts';
import { findSourceDefinitions } from '../../modelling/references/definitionSources.ts';
import type { ModelParts } from '../reading/reader.ts';
import { arrangeAsRead, withoutListField } from './arrangeAsRead.ts';
import { decide, type ConflictLevel, type Decision } from './conflicts.ts';
import { getShownContent } from './derivedEntities.ts';
import { keepEdits } from './keepEdits.ts';
import { followMovedFields } from './movedFields.ts';
import { listNames, withFieldNamesOf } from './namesOfModel.ts';
import { withMovedPaths } from './placeParts.ts';
import { createTranslation } from './textsOfSource.ts';
import { nameTypesOfSchemas } from './typesOfSchemas.ts';
import { withTypesOf } from './withTypesOf.ts';
import { isSampled, type Joining } from './joining.ts';

export const decideContainers = async (
  model: Model,
  parts: ModelParts,
  { displayName, convention, choose, openContainerIds, comingNames, source, unreadNames = [] }: Joining,
): Promise<readonly Decision<Container>[]> => {
  const isComing = (name: string): boolean => comingNames.has(name) || unreadNames.includes(name);
  const listLost = ({ id }: Container): readonly string[] =>
    listEntitiesAndViews(model).flatMap((item) =>
      item.bucketId === id && !listNames(item).some(isComing) ? getObjectName(item, displayName) : [],
    );
  const decisions = await decide({
    model,
    source,
    existing: model.buckets ?? [],
    incoming: parts.buckets ?? [],
    convention,
    choose: (existing) =>
      openContainerIds.has(existing.id)
        ? 'merge'
        : choose({
            level: 'container',
            name: getObjectName(existing, displayName),
            onlyInModel: listLost(existing),
          }),
  });
  for (const { item, existing = item } of decisions) openContainerIds.add(existing.id);

  return decisions;
};

export interface ObjectDecisions {
  readonly entities: readonly Decision<Entity>[];
  readonly views: readonly Decision<View>[];
  readonly definitions: readonly Decision<Field>[];
}

/** The decisions on all objects of a file. */
export interface Decisions extends ObjectDecisions {
  readonly containers: readonly Decision<Container>[];
}

/** The containers that are replaced by imported ones. */
export type Replacing = Joining & { readonly replacedIds: ReadonlySet<Id> };

/** @returns the decisions, and the parts with all links to fields that stand elsewhere in the model */
export const decideObjects = async (
  model: Model,
  parts: ModelParts,
  joining: Replacing,
): Promise<{ readonly decided: ObjectDecisions; readonly followed: ModelParts }> => {
  const { target, choose, displayName, replacedIds, sharedIds, extendedIds = [] } = joining;
  const moves: PathChange[] = [];
  const decideLevel = async <Item extends TreeItem>(
    level: ConflictLevel,
    existing: readonly Item[] = [],
    incoming: readonly Item[] = [],
  ) => {
    const decisions = await decide({
      model,
      existing,
      incoming,
      source: joining.source,
      convention: joining.convention,
      choose: (own, item) => {
        if (replacedIds.has(String(own.bucketId))) return 'replace';
        if (sharedIds.has(own.id) || extendedIds.includes(item.id)) return 'merge';
        return isStructureType(own) ? 'merge' : choose({ level, name: getObjectName(own, displayName) });
      },
    });
    const align = (decision: Decision<Item>) => alignWithModel(model, decision, { ...joining, moves });
    return mapBreathing(decisions, align, joining.breathe);
  };
  const definitions = findSourceDefinitions(target, model.definitions?.properties ?? []);

  const entities = await decideLevel('entity', model.collections, parts.collections);
  for (const { item, existing = item } of entities) if (extendedIds.includes(item.id)) sharedIds.add(existing.id);
  const followed = moves.length > 0 ? withMovedPaths(target, parts, moves) : parts;
  const decided = {
    entities,
    views: await decideLevel('view', model.views, followed.views),
    definitions: await decideLevel(
      'definition',
      definitions,
      nameTypesOfSchemas(model, definitions, parts.definitions),
    ),
  };
  return { decided, followed };
};

/**
 * Both sides of an object as they are merged: with the names of the model, and with what people have made of it.
 * @param joining `moves` collects where fields of the file stand in the model
 */
export const alignWithModel = <Item extends TreeItem>(
  model: Model,
  decision: Decision<Item>,
  joining: Joining & { readonly moves: PathChange[] },
): Decision<Item> => {
  const { target, displayName } = joining;
  if (!decision.existing) return decision;

  const own = withoutListField(getShownContent(model, decision.existing), decision.item);
  if (decision.strategy !== 'merge') {
    const named = withFieldNamesOf({ own, read: decision.item }, { ...joining, model });
    const read = createTranslation(model, decision.item, named).toModel(named);
    return { ...decision, item: read, arranged: arrangeAsRead(target, { own, read }, displayName) };
  }
  const moved = followMovedFields({ own, read: decision.item }, { ...joining, model });
  const named = withFieldNamesOf({ own, read: moved.item, places: moved.places }, { ...joining, model });
  const { toSource, toModel } = createTranslation(model, moved.item, named);

  const { edits, isKeyNew, tellsSizes, ...sides } = keepEdits(
    { model, own: toSource(own), read: named, asInFile: decision.item, places: moved.places },
    joining,
  );
  const kept = { own: toModel(sides.own), read: toModel(sides.read) };
  const item = isSampled(joining, decision.item) ? withTypesOf(target, kept, displayName) : kept.read;
  const arranged = arrangeAsRead(target, { own: kept.own, read: item }, displayName);
  return { ...decision, item, edits, isKeyNew, tellsSizes, arranged };
};
