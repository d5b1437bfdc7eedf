import { mapBreathing, type Breathe } from '../../common/breathe.ts';
import { isEqual } from '../../common/records.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Container } from '../../model/container.ts';
import type { DiagramView } from '../../model/diagramView.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { getNewGuid, type Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { isBlank } from '../../model/objects.ts';
import { getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';
import { collectIds, replaceIdsByMap } from '../../model/replaceIds.ts';
import type { View } from '../../model/view.ts';
import { withoutObjects } from '../../modelling/edits/withoutObjects.ts';
import { isStructureType } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getObjectName } from '../../modelling/labels/objectName.ts';
import { createNamer } from '../../modelling/names/freeNames.ts';
import { createNameChecker } from '../../modelling/names/uniqueNames.ts';
import { findSourceDefinitions, insertDefinitionToSource } from '../../modelling/references/definitionSources.ts';
import { generateReferenceDiff } from '../../modelling/references/generateDiff.ts';
import { decide, type ChooseStrategy, type ConflictLevel, type Decision } from './conflicts.ts';
import { getShownContent, keepOrigin, keepWays, leadThroughDefinitions } from './derivedEntities.ts';
import { findLostFields, forgetLostFields } from './forgetLostFields.ts';
import { mergeContainer, mergeItem, mergeValues } from './mergeItems.ts';
import { pairIds, pairRowIds, type Pairing } from './pairIds.ts';
import { fitIntoContainers, followToDefinitionFolder, moveToContainers } from './placeParts.ts';
import type { ModelParts } from '../reading/reader.ts';
import type { NamingConvention } from '../../modelling/names/conventions/namingOptions.ts';

/** One import, over all its files. The sets, `warnings` and `idMap` are written to. */
export interface Joining extends Pairing {
  readonly target: TargetConfigs;
  readonly choose: ChooseStrategy;
  readonly convention: NamingConvention;
  readonly breathe: Breathe;
  readonly mergeSourceId?: Id | undefined;
  /** Containers that are merged into without a question: the destination, and those that an earlier file filled. */
  readonly openContainerIds: Set<Id>;
  /** Objects of the model that were merged into or replaced, by which of the two. */
  readonly changed: Map<Id, 'merge' | 'replace'>;
  readonly removedIds: Set<Id>;
  readonly warnings: string[];
}

/** The model with the parts of one file. What items repeat of each other isn't up to date yet. */
export const joinParts = async (model: Model, parts: ModelParts, joining: Joining): Promise<Model> => {
  const { target } = joining;
  const containers = await decideContainers(model, parts, joining);
  const successors = new Map(containers.map(({ item, existing = item }) => [item.id, existing.id]));
  const moved = moveToContainers(parts, (id) => successors.get(id ?? '') ?? joining.idMap[id ?? ''] ?? id);
  const keyHolders = containers.map(({ item, existing = item, strategy }) =>
    strategy === 'merge' ? existing : { ...item, id: existing.id },
  );
  const placed = followToDefinitionFolder(target, model, fitIntoContainers(target, moved, keyHolders));

  const replacedIds = new Set(
    containers.flatMap(({ existing, strategy }) => (strategy === 'replace' && existing?.id) || []),
  );
  const decisions = await decideObjects(model, placed, { ...joining, replacedIds });
  for (const { item, existing } of [containers, ...Object.values(decisions)].flat()) {
    if (existing) pairIds(getShownContent(model, existing), item, joining);
    await joining.breathe();
  }
  pairRowIds(model, placed.modelProperties ?? {}, joining);
  if (placed.hasLastingIds) {
    pairRelationships(model, placed, joining);
    renewTakenIds(model, placed, joining);
  }

  const emptied = emptyContainers(model, decisions, { ...joining, replacedIds });
  const joined = await joinObjects(emptied, { ...decisions, containers }, joining);
  const follow = createIdFollower(model, joining);
  const own = indexById(model.relationships);
  const toOwn = (read: RelationshipRecord): RelationshipRecord => {
    const relationship = follow(read);
    return keepOrigin(own.get(relationship.id), relationship);
  };
  const relationships = await mapBreathing(placed.relationships, toOwn, joining.breathe);
  const related = addRelationships(
    joined,
    { relationships, graphConnections: follow(placed.graphConnections) },
    joining,
  );
  const shown = withDiagramViews(related, placed.diagramViews?.map(follow));
  return mergeValues(shown, follow(placed.modelProperties ?? {}));
};

/** One that shows some of the same under the same name is there already, and may show more from now on. */
const withDiagramViews = (model: Model, views: readonly DiagramView[] = []): Model => {
  const known = [...(model.diagramViews ?? [])];
  const nameApart = createNameChecker({ fieldKeyword: 'name', siblings: known });
  for (const view of views) {
    const { name, entities = [] } = view;
    const index = known.findIndex((own) => own.name === name && own.entities?.some((id) => entities.includes(id)));
    const own = known[index];
    const members = new Set([...(own?.entities ?? []), ...entities]);
    if (!own) known.push({ ...view, name: nameApart(name) });
    else if (members.size > (own.entities?.length ?? 0)) known[index] = { ...own, entities: [...members] };
  }
  return views.length > 0 ? { ...model, diagramViews: known } : model;
};

/** One that has lasted is the model's own, as long as both its entities are. So is what an edge of a graph has on it. */
const pairRelationships = (model: Model, parts: ModelParts, pairing: Pairing): void => {
  const { idMap } = pairing;
  for (const { id, parentCollection = '', childCollection = '' } of parts.relationships ?? []) {
    const own = indexById(model.relationships).get(id);
    if (!own || idMap[parentCollection] !== own.parentCollection || idMap[childCollection] !== own.childCollection)
      continue;
    idMap[id] = id;
    const [ownEdge, edge] = [model, parts].map(({ graphConnections }) => indexById(graphConnections).get(id));
    if (ownEdge && edge) pairIds(ownEdge, edge, pairing);
  }
};

/** What stays beside an object that came from the same place can't have its ids, too. */
const renewTakenIds = (model: Model, parts: ModelParts, { idMap }: Pairing): void => {
  const taken = collectIds(model);
  for (const id of collectIds(parts)) if (taken.has(id)) idMap[id] ??= getNewGuid();
};

/** Gives what was read the ids of the model. Most imports meet nothing there, and are spared the walk. */
const createIdFollower = (model: Model, { idMap }: Pairing): (<Value>(value: Value) => Value) => {
  const isNeeded = !isBlank(idMap);
  return (value) => (isNeeded ? leadThroughDefinitions(model, replaceIdsByMap(idMap, value)) : value);
};

const decideContainers = async (
  model: Model,
  parts: ModelParts,
  { displayName, convention, choose, openContainerIds }: Joining,
): Promise<readonly Decision<Container>[]> => {
  const decisions = await decide({
    existing: model.buckets ?? [],
    incoming: parts.buckets ?? [],
    convention,
    choose: (existing) =>
      openContainerIds.has(existing.id)
        ? 'merge'
        : choose({ level: 'container', name: getObjectName(existing, displayName) }),
  });
  for (const { item, existing = item } of decisions) openContainerIds.add(existing.id);

  return decisions;
};

type ObjectDecisions = {
  readonly entities: readonly Decision<Entity>[];
  readonly views: readonly Decision<View>[];
  readonly definitions: readonly Decision<Field>[];
};

/** The containers that imported ones take the place of. */
type Replacing = Joining & { readonly replacedIds: ReadonlySet<Id> };

const decideObjects = async (model: Model, parts: ModelParts, joining: Replacing): Promise<ObjectDecisions> => {
  const { target, displayName, choose, replacedIds } = joining;
  const decideLevel = <Item extends TreeItem>(
    level: ConflictLevel,
    existing: readonly Item[] = [],
    incoming: readonly Item[] = [],
  ) =>
    decide({
      existing,
      incoming,
      convention: joining.convention,
      choose: (own) => {
        if (replacedIds.has(String(own['bucketId']))) return 'replace';
        return isStructureType(own) ? 'merge' : choose({ level, name: getObjectName(own, displayName) });
      },
    });
  const definitions = findSourceDefinitions(target, model.definitions?.properties ?? []);

  return {
    entities: await decideLevel('entity', model.collections, parts.collections),
    views: await decideLevel('view', model.views, parts.views),
    definitions: await decideLevel('definition', definitions, parts.definitions),
  };
};

/**
 * What a replaced container held goes, with its relationships. Objects that come again under their names stay until
 * their successors take their place: so they keep their boxes, and what leads to them from outside.
 */
const emptyContainers = (model: Model, { entities, views }: ObjectDecisions, joining: Replacing): Model => {
  const { target, replacedIds, removedIds } = joining;
  if (replacedIds.size === 0) return model;

  const members = [model.collections, model.views, model.decorativeSymbols]
    .flatMap((list): readonly TreeItem[] => list ?? [])
    .filter((item) => replacedIds.has(String(item['bucketId'])));
  const coming = new Set([...entities, ...views].map(({ existing }) => existing?.id));
  const gone = [
    ...members.filter(({ id }) => !coming.has(id)),
    ...(model.relationships ?? []).filter(({ childCollection = '' }) => indexById(members).has(childCollection)),
  ].map(({ id }) => id);
  for (const id of gone) removedIds.add(id);

  return withoutObjects(target, model, new Set(gone));
};

const joinObjects = async (
  model: Model,
  decisions: ObjectDecisions & { readonly containers: readonly Decision<Container>[] },
  joining: Joining,
): Promise<Model> => {
  const { target, changed, breathe, warnings } = joining;
  const onBlocked = (warning: string): void => void warnings.push(warning);
  const follow = createIdFollower(model, joining);
  const successors = new Map<Id, TreeItem>();
  const lost = new Set<Id>();

  const listNew = async <Item extends TreeItem>(list: readonly Decision<Item>[], category: ItemCategory) => {
    const added: Item[] = [];
    for (const { item: read, existing, strategy } of list) {
      await breathe();
      const item = follow(read);
      if (!existing || !strategy) {
        added.push(item);
        continue;
      }
      const shown = getShownContent(model, existing);
      const isLasting = read.id === existing.id;
      const succeeded = succeed({ item, existing: shown, strategy, isLasting }, category, joining);
      const content = category === 'bucket' || category === 'view' ? keepOrigin(existing, succeeded) : succeeded;
      const successor =
        shown === existing
          ? content
          : generateReferenceDiff({
              target,
              model,
              reference: existing,
              content: keepWays(model, shown, content),
              onBlocked,
            });
      // Of a newer dump most is as it was, and has to be neither measured nor drawn again.
      if (isEqual(successor, existing)) continue;
      successors.set(existing.id, successor);
      changed.set(existing.id, strategy);
      for (const id of findLostFields(shown, content)) lost.add(id);
    }
    return added;
  };
  const buckets = await listNew(decisions.containers, 'bucket');
  const collections = await listNew(decisions.entities, 'collection');
  const views = await listNew(decisions.views, 'view');
  const definitions = await listNew(decisions.definitions, 'field');

  const renew = <Item extends TreeItem>(list: readonly Item[] = []): readonly Item[] =>
    mapList(list, (item) => {
      const successor = successors.get(item.id) as Item | undefined;
      return successor ?? (isStructureType(item) ? { ...item, properties: renew(item.properties) } : item);
    });
  const joined: Model = {
    ...model,
    buckets: [...renew(model.buckets), ...buckets],
    collections: [...renew(model.collections), ...collections],
    views: [...renew(model.views), ...views],
    ...(model.definitions &&
      decisions.definitions.length > 0 && {
        definitions: {
          ...model.definitions,
          properties: insertDefinitionToSource(target, renew(model.definitions.properties), definitions),
        },
      }),
  };
  return forgetLostFields(joined, { target, before: model, lost });
};

const succeed = (
  { item, existing, strategy, isLasting }: Required<Decision<TreeItem>> & { readonly isLasting: boolean },
  category: ItemCategory,
  { target, mergeSourceId, removedIds }: Joining,
): TreeItem => {
  // A container that only has the same name may be another one.
  if (category === 'bucket' && !isLasting)
    return strategy === 'merge' ? mergeContainer(existing as Container, item as Container) : item;

  const successor = strategy === 'merge' ? mergeItem(existing, item, { target, category, mergeSourceId }) : item;
  // Entities that are nested in it, or that it is nested in, count on it whatever the file says.
  const nesting = ['childCollection', 'parentCollections'].flatMap((keyword) => {
    const ids = new Set([existing[keyword], item[keyword]].flatMap((list) => (list ?? []) as Id[]));
    return ids.size > 0 ? [[keyword, [...ids].filter((id) => !removedIds.has(id))]] : [];
  });
  return nesting.length > 0 ? { ...successor, ...Object.fromEntries(nesting) } : successor;
};

/** One that joins the same fields as one of the model is there already, and so is one of its id, which may have changed. */
const addRelationships = (
  before: Model,
  { relationships = [], graphConnections = [] }: ModelParts,
  { target, convention, mergeSourceId }: Joining,
): Model => {
  if (relationships.length === 0) return before;

  const lasting = indexById(relationships);
  const edges = indexById(graphConnections);
  const model = {
    ...before,
    relationships: mapList(before.relationships ?? [], (own) => {
      const read = lasting.get(own.id);
      return read ? mergeValues(own, read) : own;
    }),
    graphConnections: mapList(before.graphConnections ?? [], (own) => {
      const read = edges.get(own.id);
      return read ? mergeItem(own, read, { target, category: 'graphConnection', mergeSourceId }) : own;
    }),
  };
  const known = new Set(model.relationships?.map(describeEnds));
  const entities = indexById(model.collections);
  const isThere = (id: Id | undefined): boolean => !id || entities.has(id);
  const added = relationships.filter(
    (each) =>
      !indexById(model.relationships).has(each.id) &&
      !known.has(describeEnds(each)) &&
      isThere(each.parentCollection) &&
      isThere(each.childCollection),
  );
  const connections = graphConnections.filter(({ id }) => indexById(added).has(id));

  // Where two tables of one name were kept, their foreign keys have one name, too.
  const nameOf = ({ childCollection = '', name }: RelationshipRecord): string =>
    `${entities.get(childCollection)?.bucketId} ${name}`;
  const taken = new Set(model.relationships?.filter(joinsFields).map(nameOf));
  const nameApart = createNamer('name', model.relationships, convention);
  const named = added.map((each) => (joinsFields(each) && taken.has(nameOf(each)) ? nameApart(each) : each));

  return {
    ...model,
    relationships: [...(model.relationships ?? []), ...named],
    graphConnections: [...(model.graphConnections ?? []), ...connections],
  };
};

const joinsFields = ({ parentField, childField }: RelationshipRecord): boolean =>
  [parentField, childField].some((end) => getFieldPaths(end).length > 0);

const describeEnds = ({
  name,
  parentCollection,
  childCollection,
  parentField,
  childField,
}: RelationshipRecord): string => {
  const fields = [...getFieldPaths(parentField), ...getFieldPaths(childField)];
  // Entities as a whole may be joined many times, with other meanings.
  return `${parentCollection} ${childCollection} ${fields.length > 0 ? fields.join(' ') : name}`;
};
