/*
 * Decides for the objects of an imported file whether they are new to the model, are merged into
 * one of its objects or replace it, and prepares both sides of each pair for the merge. Entities
 * and definitions are paired first, then references are opened, and the pairs are aligned with
 * what people have made of them. Views come last, because aligning the others collects in `moves`
 * where fields stand in the model, and the views must follow these moves. The `joining` object is
 * shared by all steps, and several of them add to its sets and lists.
 */
import { mapBreathing } from '../../common/breathe.ts';
import type { Container } from '../../model/container.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id, IdMap } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { changeById, mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { listEntitiesAndViews } from '../../model/modelParts.ts';
import { getProperty, isBlank, omit, pick, withChanges } from '../../model/objects.ts';
import { getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';
import { collectIds, replaceIdsByMap } from '../../model/replaceIds.ts';
import type { View } from '../../model/view.ts';
import { joinOwnersOfFields } from '../../modelling/edits/moveField.ts';
import { isStructureType } from '../../modelling/fieldTypes/fieldTypes.ts';
import { withReturnedParts } from '../../modelling/keys/lostParts.ts';
import { getObjectName } from '../../modelling/labels/objectName.ts';
import type { PathChange } from '../../modelling/paths/rewritePaths.ts';
import { findSourceDefinitions } from '../../modelling/references/definitionSources.ts';
import { getHeldType } from '../../modelling/typeMapping/findType.ts';
import { readNotes } from '../reading/objectNotes.ts';
import type { ModelParts } from '../reading/reader.ts';
import { foldName } from '../sql/dialectNames.ts';
import { arrangeAsRead, withoutListField } from './arrangeAsRead.ts';
import { type ConflictLevel, decide, type Decision } from './conflicts.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { getShownContent, translateNotes } from './derivedEntities.ts';
import { listFormerPlaces } from './formerPlaces.ts';
import { joinItem } from './joinItems.ts';
import { isSampled, type Joining } from './joining.ts';
import type { Edit, Sides } from './keepValues.ts';
import { followMovedFields } from './movedFields.ts';
import { listNames } from './namesOfModel.ts';
import { asModel, listUsed, type OpenedParts, openReferences } from './openReferences.ts';
import { findPartnersInPlace, withFieldNamesOf } from './partnersInPlace.ts';
import { placeFields } from './placeFields.ts';
import { withNotesInPlace } from './notesInPlace.ts';
import { withMovedPaths } from './placeParts.ts';
import { putTogether } from './places.ts';
import { listRenamedPlaces, nameRenamedDefinitions } from './renamedDefinitions.ts';
import { listPlaces } from './statements.ts';
import { keepPlannedValidation, repeatValidator } from './validators.ts';
import { createTranslation } from './textsOfSource.ts';
import { nameTypesOfSchemas } from './typesOfSchemas.ts';

/**
 * Pairs the containers of a file with those of the model. One whose id is in `openContainerIds` is
 * merged without a question. All containers that were decided on are added to that set at the end,
 * so another call with the same set merges into them instead of asking or replacing again.
 */
export const decideContainers = async (
  model: Model,
  parts: ModelParts,
  {
    target,
    displayName,
    convention,
    choose,
    openContainerIds,
    isComing,
    source,
    unreadNames = [],
    ignoresCase,
  }: Joining,
): Promise<readonly Decision<Container>[]> => {
  const unread = new Set(unreadNames.map((name) => foldName(target, name)));
  const isUnread = (name: string): boolean => unread.has(foldName(target, name));
  // What replacing the container would remove. An object isn't listed if it is coming with the
  // import, or if one of its names is among `unreadNames`. Both names are folded by the rules of
  // the target before they are compared.
  const listLost = ({ id }: Container): readonly string[] =>
    listEntitiesAndViews(model).flatMap((item) =>
      item.bucketId === id && !isComing(item) && !listNames(item).some(isUnread)
        ? getObjectName(item, displayName)
        : [],
    );
  const decisions = await decide({
    model,
    source,
    existing: model.buckets ?? [],
    incoming: parts.buckets ?? [],
    convention,
    ignoresCase,
    choose: (existing) =>
      openContainerIds.has(existing.id)
        ? 'merge'
        : choose({
            level: 'container',
            name: getObjectName(existing, displayName),
            onlyInModel: listLost(existing),
          }),
  });
  // A new container has no `existing`, so it is added under its own id.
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

/**
 * @returns the decisions, the parts with the content that the model has in place, and the same with all links to fields
 *   that stand elsewhere in the model
 */
export const decideObjects = async (
  before: Model,
  parts: ModelParts,
  joining: Replacing,
): Promise<{ readonly decided: ObjectDecisions; readonly opened: ModelParts; readonly followed: ModelParts }> => {
  const { target, choose, displayName, replacedIds, sharedIds, extendedIds = [] } = joining;
  // Aligning fills these three. `moves` is complete enough for the views once definitions and
  // entities are aligned, and `widened` is read only after the views as well.
  const moves: PathChange[] = [];
  const hiddenIds = new Set<Id>();
  const widened = new Map<Id, TreeItem>();
  // This is replaced twice below. `decideLevel` and `align` read it when they are called, so later
  // levels see the translated notes and the notes in place.
  let model = before;
  const decideLevel = <Item extends TreeItem>(
    level: ConflictLevel,
    existing: readonly Item[] = [],
    incoming: readonly Item[] = [],
  ): Promise<readonly Decision<Item>[]> =>
    decide({
      model,
      existing,
      incoming,
      source: joining.source,
      convention: joining.convention,
      ignoresCase: joining.ignoresCase,
      // The order of these checks counts. A replaced container takes its objects with it, even
      // those that would be merged otherwise. Shared and extended objects are merged without a
      // question, and so are structures. `choose` is asked only if no rule has settled the case.
      choose: (own, item) => {
        if (replacedIds.has(String(own.bucketId))) return 'replace';
        if (sharedIds.has(own.id) || extendedIds.includes(item.id)) return 'merge';
        if (joining.ownWords && isNamesake(model, { own, read: item }, joining)) return 'keepBoth';
        return isStructureType(own) ? 'merge' : choose({ level, name: getObjectName(own, displayName) });
      },
    });
  // `successors` and `openedFields` are declared further down, so a call before those lines would
  // throw.
  const align = <Item extends TreeItem>(decisions: readonly Decision<Item>[], read: ModelParts) => {
    const aligning = {
      ...joining,
      moves,
      hiddenIds,
      widened,
      successors,
      openedFields,
      file: asModel(model, read),
    };
    return mapBreathing(decisions, (decision) => alignWithModel(model, decision, aligning), joining.breathe);
  };
  const definitions = findSourceDefinitions(target, model.definitions?.properties ?? []);

  const ofEntities = await decideLevel('entity', model.collections, parts.collections);
  // An extended entity counts as shared from here on, under the model's id if it has a partner
  // there and under its own if it is new.
  for (const { item, existing = item } of ofEntities) if (extendedIds.includes(item.id)) sharedIds.add(existing.id);
  const ofDefinitions = await decideLevel(
    'definition',
    definitions,
    nameRenamedDefinitions(model, definitions, {
      ...joining,
      read: nameTypesOfSchemas(model, definitions, parts.definitions),
    }),
  );
  model = translateNotes(model, [...ofEntities, ...ofDefinitions], joining);
  const successors = new Map(ofDefinitions.map(({ item, existing }) => [item.id, existing?.id]));
  const known = [...ofEntities, ...ofDefinitions];
  const { parts: inPlace, openedFields } = await openReferences(model, parts, known, joining);
  // The decisions were made on the objects as they were before their references were opened. The
  // opened content is carried over into them here, or the alignment would work with the old one.
  const definitionsInPlace = withContentOf(ofDefinitions, parts.definitions, inPlace.definitions);
  const entitiesInPlace = withContentOf(ofEntities, parts.collections, inPlace.collections);
  model = withNotesInPlace(model, [...definitionsInPlace, ...entitiesInPlace], { openedFields, joining });
  const alignedDefinitions = await align(definitionsInPlace, inPlace);
  // This takes the model's ids from `joining.idMap`, and the entities must have them before they
  // are aligned in the next step.
  const opened = linkToDefinitions(inPlace, joining);
  // A query that has read them before has lost them with their table.
  for (const { item, existing } of ofEntities)
    if (!existing) for (const id of indexFields(item).keys()) joining.returnedIds.add(id);
  const entities = await align(withContentOf(ofEntities, parts.collections, opened.collections), opened);
  // Both alignments have added to `moves` by now. Without any moves, `followed` is the same object
  // as `opened`.
  const followed = moves.length > 0 ? withEndsOfFields(withMovedPaths(target, opened, moves)) : opened;
  const decided = {
    entities,
    views: await align(await decideLevel('view', model.views, followed.views), followed),
    definitions: alignedDefinitions,
  };
  // `widened` doesn't tell which object an entry comes from, so each decision made from it gets
  // the edits of all entities and views.
  const edits = [...decided.entities, ...decided.views].flatMap((decision) => decision.edits ?? []);
  const ofObjects = widened.size > 0 ? listWidened(model, { widened, edits }) : [];
  // Several objects may say something of one definition, beside the file's own.
  const ofShared = Map.groupBy([...decided.definitions, ...ofObjects], ({ item, existing = item }) => existing.id);
  // The file's own definitions stand first in the list. If one of them shares its `existing` with
  // a widened one, its decision stays, with its strategy and edits, and the item of the other is
  // joined into its item. A decision that is alone in its group passes through unchanged.
  const merged = [...ofShared.values()].map((decisions) =>
    decisions.reduce((first, { item }) => ({
      ...first,
      // What refers to the file's definition still has its id.
      item: { ...joinItem(first.item, item, { target, category: 'field' }), id: first.item.id },
    })),
  );
  const isKnown = ({ existing }: Decision<Field>): boolean => existing !== undefined;
  // Only new definitions can be left out, so there is nothing to check if each one has a partner
  // in the model.
  if (joining.isOfDatabase || merged.every(isKnown))
    return { decided: { ...decided, definitions: merged }, opened, followed };

  // `used` tells what the file referred to before anything was opened or aligned, `left` what is
  // still referred to afterwards. A new definition in `used` but not in `left` has lost its last
  // reference and is dropped.
  const used = listUsed(asModel(model, parts));
  const left = listUsed({
    ...asModel(model, { definitions: merged.map(({ item }) => item) }),
    collections: [...decided.entities, ...decided.views, ...merged.filter(isKnown)].map(({ item }) => item as Entity),
  });
  // The model may have the content of a new definition in place. One that nobody refers to in the file stays.
  const isLeft = (decision: Decision<Field>): boolean =>
    isKnown(decision) || !used.has(decision.item.id) || left.has(decision.item.id);
  return { decided: { ...decided, definitions: merged.filter(isLeft) }, opened, followed };
};

/**
 * Whether a person has given a list the name of a document, or the other way round: a Mongoose file calls the schema of a
 * list's items after the list.
 */
const isNamesake = (model: Model, { own, read }: Sides<TreeItem, TreeItem>, joining: Joining): boolean => {
  const [held, other] = [own, read].map((each) => getHeldType(joining.target, each as Field));
  const areNested = Boolean(own.properties?.length && read.properties?.length);
  // Once there are notes on the object, a different type no longer makes it another object.
  return areNested && held !== other && readNotes(model, own.id, joining).isEmpty;
};

/** A foreign key is in the table that people have moved its columns to. Those of two tables can't have one. */
const withEndsOfFields = ({ relationships = [], ...parts }: ModelParts): ModelParts => {
  // The number of parent fields shows whether they still have one owner. With two before and two
  // after, the relationship stays with its new ends; with two before and one after, it is dropped.
  const follow = (relationship: RelationshipRecord): readonly RelationshipRecord[] => {
    const joined = joinOwnersOfFields(relationship);
    const [before, now] = [relationship, joined].map((each) => getFieldPaths(each.parentField).length);
    return before === now ? [withChanges(relationship, joined)] : [];
  };
  return { ...parts, relationships: relationships.flatMap(follow) };
};

/** The definitions of which objects of the file say something. */
const listWidened = (
  model: Model,
  { widened, edits }: { readonly widened: ReadonlyMap<Id, TreeItem>; readonly edits: readonly Edit[] },
): readonly Decision<Field>[] => {
  const list = (definitions: readonly Field[] = []): readonly Decision<Field>[] =>
    definitions.flatMap((existing) => {
      // A structure among the definitions is a group of others, so its members are looked at
      // instead.
      if (isStructureType(existing)) return list(existing.properties);
      const item = putTogether(existing, (each) => widened.get(each.id) ?? each);
      // `putTogether` is expected to return the same object if nothing in it was widened, and such
      // a definition needs no decision. Otherwise both sides of the merge are the same widened
      // item.
      return item === existing ? [] : { item, existing, arranged: item, strategy: 'merge', edits };
    });
  return list(model.definitions?.properties);
};

/**
 * The index of an entity may have a field of a definition. That gets the model's id before it is compared and noted,
 * since a file has other ids each time.
 */
const linkToDefinitions = (parts: ModelParts, { idMap }: Joining): ModelParts => {
  // `idMap` also has ids of other objects. Only those of definitions are picked, since the rest
  // isn't to be replaced here.
  const ofDefinitions = pick(idMap, [...collectIds(parts.definitions)]) as IdMap;
  if (isBlank(ofDefinitions)) return parts;
  const link = (entity: Entity): Entity =>
    withChanges(entity, replaceIdsByMap(ofDefinitions, omit(entity, ['properties', 'definitions'])));
  return { ...parts, collections: mapList(parts.collections ?? [], link) };
};

/** The decisions on items that have changed since, without those that are gone. */
const withContentOf = <Item extends TreeItem>(
  decisions: readonly Decision<Item>[],
  before: readonly Item[] = [],
  now: readonly Item[] = [],
): readonly Decision<Item>[] =>
  decisions.flatMap((decision) => {
    const [old, item] = [before, now].map((items) => indexById(items).get(decision.item.id));
    if (!item) return [];
    // Values are compared by identity, so a rebuilt list counts as changed even if its content is
    // equal.
    const changes = Object.entries(item).filter(([keyword, value]) => getProperty(old, keyword) !== value);
    // Only changed properties are carried over, because the decision may have given the item
    // another name. If an entity was renamed from `order` to `order1` and just its `properties`
    // were opened, it gets these and stays `order1`.
    return changes.length > 0 ? { ...decision, item: { ...decision.item, ...Object.fromEntries(changes) } } : decision;
  });

/**
 * Both sides of an object as they are merged: with the names of the model, and with what people have made of it.
 * @param joining `moves` collects where fields of the file stand in the model, and `widened` what becomes of definitions
 */
export const alignWithModel = <Item extends TreeItem>(
  model: Model,
  decision: Decision<Item>,
  joining: Joining & {
    readonly moves: PathChange[];
    readonly hiddenIds: Set<Id>;
    readonly widened: Map<Id, TreeItem>;
    readonly file: Model;
    readonly successors: ReadonlyMap<Id, Id | undefined>;
    readonly openedFields: OpenedParts['openedFields'];
  },
): Decision<Item> => {
  const { target, displayName } = joining;
  // A new object has no other side to be aligned with.
  if (!decision.existing) return decision;

  const shown = withoutListField(getShownContent(model, decision.existing), decision.item);
  const digest = readNotes(model, shown.id, joining);
  const asRead = { model, file: joining.file, digest, places: listPlaces(decision.item), naming: joining };
  // For a replacement, names and order are enough. Moved fields and edits don't matter, since the
  // content of the file takes the place of the model's.
  if (decision.strategy !== 'merge') {
    const named = withFieldNamesOf(asRead, { own: shown, read: decision.item });
    const read = createTranslation(model, decision.item, named).toModel(named);
    return { ...decision, item: read, arranged: arrangeAsRead(target, { own: shown, read }, displayName) };
  }
  // Passed on as a function, so the search runs only if `takeOver` calls it.
  const findOwn = () => findPartnersInPlace(asRead, { own: shown, read: decision.item });
  const told = joining.ownWords?.takeOver(shown, decision.item, findOwn);
  // From here on each step works on the result of the one before: `inOwnWords`, then `moved.item`,
  // then `named`, and at last `read`. Taking an earlier one would undo the steps between.
  const inOwnWords = told ?? keepPlannedValidation(joining, { own: shown, read: decision.item });
  const renamed = listRenamedPlaces(model, { own: shown, read: inOwnWords }, digest);
  const placesInFile = listFormerPlaces(
    target,
    { own: shown, read: inOwnWords },
    { model, digest, renamed, opened: joining.openedFields },
  );
  const moved = followMovedFields(
    { own: shown, read: inOwnWords },
    { ...joining, model, digest, places: placesInFile },
  );
  // A view has the fields of its query, whatever documents show.
  const isView = indexById(model.views).has(decision.existing.id);
  // These places take the moves into account and replace those in `asRead`, which describe the
  // item as it was in the file.
  const { places, movedFields } = moved;
  const inFile = { ...asRead, file: withDefinitionsOf(joining.file, inOwnWords, moved.item), places };
  const named = withFieldNamesOf(inFile, { own: shown, read: moved.item });
  const search = { ...inFile, movedFields };
  const toldWords =
    joining.ownWords?.listTold(shown, named, { ...joining, ...search }) ??
    repeatValidator(target, { own: shown, read: decision.item }, { model, file: joining.file });
  joining.kept.push(...(toldWords?.lostNames ?? []).map((name) => ({ name, isToldAgain: true }) as const));
  // The file has no words for others.
  if (toldWords) for (const id of collectIds(shown)) joining.untoldIds.add(id);
  // The model's side is put into the words of the source before the fields are placed, so that
  // both sides are compared in the same words. `toModel` turns both results back at the end.
  const { toSource, toModel } = createTranslation(model, moved.item, named);
  const placing = {
    joining,
    definitions: joining.widened,
    toldWords,
    asInFile: inOwnWords,
    tells: isView || !isSampled(joining, decision.item),
  };
  const sides = { own: toSource(withReturnedParts(shown, moved.item)), read: named };
  // What else `placeFields` returns goes into the decision as it is and overrides values of the
  // same name.
  const { own, read, ...kept } = placeFields(search, sides, placing);
  return { ...decision, ...kept, item: toModel(read), arranged: toModel(own) };
};

/** The file without what people have moved out of the definitions of an object, to which its fields refer. */
const withDefinitionsOf = (file: Model, before: TreeItem, { id, definitions }: TreeItem): Model =>
  definitions?.properties === before.definitions?.properties || !file.collections
    ? file
    : { ...file, collections: changeById(file.collections, id, (entity) => ({ ...entity, definitions })) };
