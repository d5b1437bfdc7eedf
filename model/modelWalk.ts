import type { Container } from './container.ts';
import type { DecorativeSymbolRecord } from './decorativeSymbol.ts';
import type { Entity } from './entity.ts';
import type { Definitions, Field, ReferenceDiff, ReferenceDiffEntry } from './field.ts';
import type { Id, IdPath } from './ids.ts';
import type { Model } from './model.ts';
import type { RelationshipRecord } from './relationship.ts';
import type { View } from './view.ts';

/** Above an item: the ids from the model's down to its parent's, and the parent, if it isn't the model. */
export interface PlaceInModel {
  readonly path: IdPath;
  readonly parent?: Parent;
}

/** A node of a tree, or an entry of differences that stands for one. */
interface Parent {
  readonly id: Id;
  readonly properties?: readonly (Field | ReferenceDiffEntry)[];
  readonly referenceDiff?: ReferenceDiff;
  readonly [property: string]: unknown;
}

type Visit<Item> = (item: Item, place: PlaceInModel) => Item | Promise<Item>;

/** What a walk does with each kind of item. What comes back takes the item's place; a kind that is left out stays. */
export interface ModelVisitor {
  readonly collection?: Visit<Entity>;
  readonly bucket?: Visit<Container>;
  readonly view?: Visit<View>;
  readonly relationship?: Visit<RelationshipRecord>;
  readonly decorativeSymbol?: Visit<DecorativeSymbolRecord>;
  /** Every field of every tree, definitions included, and the entries of differences, which hold only some keys. */
  readonly field?: <Item extends Field | ReferenceDiffEntry>(item: Item, place: PlaceInModel) => Item | Promise<Item>;
  /** Comes last. */
  readonly model?: Visit<Model>;
}

interface Walk {
  readonly visitor: ModelVisitor;
  readonly withDefinitionDifferences?: boolean;
}

/**
 * Walks over a whole model. The visitor may take its time: the lists are walked side by side, so it must not rely on
 * the order in which it gets items of different lists. The result counts as changed, whatever the visitor did.
 * @param options.withDefinitionDifferences also visits the differences in the internal definitions of references
 */
export const eachEntity = async (
  model: Model,
  visitor: ModelVisitor,
  options: { readonly withDefinitionDifferences?: boolean } = {},
): Promise<Model> => {
  const walk = { visitor, ...options };
  const place = { path: [model.id] };

  const walked = await allOf({
    collections: visitAll(model.collections, (entity) => visitEntity(entity, place, walk)),
    buckets: visitAll(model.buckets, (bucket) => visitor.bucket?.(bucket, place) ?? bucket),
    views: visitAll(model.views, async (view) => visitBelow((await visitor.view?.(view, place)) ?? view, place, walk)),
    definitions: visitDefinitions(model.definitions, place, walk),
    externalDefinitions: visitDefinitions(model.externalDefinitions, place, walk),
    graphConnections: visitAll(model.graphConnections, (connection) => visitBelow(connection, place, walk)),
    relationships: visitAll(model.relationships, async (relationship) =>
      visitBelow((await visitor.relationship?.(relationship, place)) ?? relationship, place, walk),
    ),
    vodaravoDefinitions: visitDefinitions(model.vodaravoDefinitions, place, walk),
    decorativeSymbols: visitAll(
      model.decorativeSymbols,
      (symbol) => visitor.decorativeSymbol?.(symbol, place) ?? symbol,
    ),
  });
  const visited = (await visitor.model?.(model, place)) ?? model;

  return { ...visited, ...walked, modelChanged: true, modelAutoSaved: false };
};

const visitEntity = async (entity: Entity, place: PlaceInModel, walk: Walk): Promise<Entity> => {
  const visited = await visitBelow((await walk.visitor.collection?.(entity, place)) ?? entity, place, walk);
  const path = [...place.path, visited.id];

  const differences = visited.referenceDiff?.definitions;
  const withDifferences =
    walk.withDefinitionDifferences && differences?.properties?.length
      ? {
          ...visited,
          referenceDiff: {
            ...visited.referenceDiff,
            definitions: {
              ...differences,
              properties: await visitFields(differences.properties, { path, parent: visited }, walk),
            },
          },
        }
      : visited;

  const definitions = await visitDefinitions(visited.definitions, { path, parent: visited }, walk);
  return definitions === visited.definitions ? withDifferences : { ...withDifferences, definitions };
};

/** A block of definitions is no item itself: only its fields are visited. */
const visitDefinitions = async (
  definitions: Definitions | undefined,
  { path, parent }: PlaceInModel,
  walk: Walk,
): Promise<Definitions | undefined> => {
  if (!definitions?.properties) return definitions;

  const place = { path: [...path, definitions.id], parent };
  const properties = await visitFields(definitions.properties, place, walk);

  return properties === definitions.properties ? definitions : { ...definitions, properties };
};

/** Visits the children of an item, and then those that its differences hold. */
const visitBelow = async <Item extends Parent>(item: Item, place: PlaceInModel, walk: Walk): Promise<Item> => {
  const { properties, referenceDiff } = item;
  if (!walk.visitor.field || (!properties && !referenceDiff?.properties)) return item;

  const below = { path: [...place.path, item.id], parent: item };
  const fields = properties && (await visitFields(properties, below, walk));
  const entries = referenceDiff?.properties && (await visitFields(referenceDiff.properties, below, walk));
  if (fields === properties && entries === referenceDiff?.properties) return item;

  return {
    ...item,
    ...(fields && { properties: fields }),
    ...(entries && { referenceDiff: { ...referenceDiff, properties: entries } }),
  };
};

const visitFields = async <Item extends Field | ReferenceDiffEntry>(
  fields: readonly Item[],
  place: PlaceInModel,
  walk: Walk,
): Promise<readonly Item[]> => {
  const { field: visit } = walk.visitor;
  if (!visit) return fields;

  return visitAll(fields, async (field) => visitBelow<Item & Parent>(await visit(field, place), place, walk));
};

/** The results in the order of the list; the same list when nothing changed. */
const visitAll = async <List extends readonly unknown[] | undefined>(
  list: List,
  visit: (item: NonNullable<List>[number]) => unknown,
): Promise<List> => {
  if (!list) return list;

  const visited = await Promise.all(list.map(visit));
  return visited.every((item, index) => item === list[index]) ? list : (visited as unknown as List);
};

/** Waits for all of them, and leaves out the lists that the model doesn't have. */
const allOf = async (walks: Readonly<Record<string, Promise<unknown>>>): Promise<Readonly<Record<string, unknown>>> => {
  const results = await Promise.all(Object.entries(walks).map(async ([key, walk]) => [key, await walk] as const));

  return Object.fromEntries(results.filter(([, result]) => result !== undefined));
};
