import { getProperty } from '../../model/objects.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { getFieldPaths } from '../../model/relationship.ts';
import type { ModelOfTarget } from '../edits/modelOfTarget.ts';
import { indexFields } from '../fieldIndex.ts';
import { isSubschema } from '../fieldTypes/fieldTypes.ts';
import { hasCompositeKey } from '../keys/fieldKeys.ts';
import type { ModelSource } from '../lineage/sources.ts';
import type { NamingConvention } from '../names/conventions/namingOptions.ts';
import { isReference } from '../navigation.ts';
import { resolveEntityReferenceDiff } from '../references/polyglot.ts';
import { isDefaultRelationshipName } from '../relationships/relationshipName.ts';
import { relationshipsOf } from '../relationships/relationshipsOf.ts';
import { type DenormalizationChoices, type Embedding, findEmbeddings } from './embeddings.ts';

export interface Denormalization extends ModelOfTarget, DenormalizationChoices {
  /** The source that represents this run in the lineage. */
  readonly modelSource: ModelSource;
  /** Names new fields and relationships. Copies keep their names. */
  readonly convention?: NamingConvention;
}

/** All embeddings, with their places. They are found in the unchanged model, so their order doesn't matter. */
export interface Plan extends Denormalization {
  /** The embeddings by the id of their destination. */
  readonly embeddings: ReadonlyMap<Id, readonly PlacedEmbedding[]>;
  /** The entities that change, each with the number of levels that are embedded. */
  readonly destinations: readonly Destination[];
}

export interface Destination {
  readonly entity: Entity;
  readonly levels: number;
  /** The largest number of fields that are copied into it. */
  readonly copies: number;
  /** Whether it gets fewer levels than were chosen. */
  readonly isCutShort: boolean;
}

export interface PlacedEmbedding extends Embedding {
  /** The foreign key that is followed by the embedded entity. Without one, it comes last. */
  readonly anchor?: Field | undefined;
  /** The foreign keys that are replaced, each with the id of the field that it led to. */
  readonly replaced: readonly { readonly path: IdPath; readonly keyId: Id }[];
  readonly keepsRelationship: boolean;
}

type EmbeddingsByDestination = ReadonlyMap<Id, readonly Embedding[]>;

export const planDenormalization = (request: Denormalization): Plan => {
  const { model, twoWayReferencing } = request;
  const found = findEmbeddings(request);
  const placed = found.map((embedding) => place(request, embedding));
  const waysBack = found
    .filter(({ kind, destination }) => twoWayReferencing && kind === 'document' && listKeys(model, destination).length)
    .map(({ relationship, source, destination }): PlacedEmbedding => {
      return { kind: 'keys', relationship, source: destination, destination: source, ...atTheEnd };
    });
  const embeddings = Map.groupBy([...placed, ...waysBack], ({ destination }) => destination.id);

  return { ...request, embeddings, destinations: listDestinations(request, embeddings) };
};

const listDestinations = (
  { model, cascadingLevels }: Pick<Denormalization, 'model' | 'cascadingLevels'>,
  embeddings: EmbeddingsByDestination,
): readonly Destination[] => {
  const countCopies = createCounter(model, embeddings);
  return (model.collections ?? [])
    .filter(({ id }) => embeddings.has(id))
    .map((entity): Destination => {
      let levels = cascadingLevels;
      while (levels > 0 && countCopies(entity, levels) > mostCopiesInOneEntity) levels -= 1;
      const copies = countCopies(entity, levels);
      return { entity, levels, copies, isCutShort: copies < countCopies(entity, cascadingLevels) };
    });
};

/** Whether the document that an embedding creates takes the place of its relationship. */
export const isEmbeddedWhole = ({ kind, keepsRelationship }: PlacedEmbedding): boolean =>
  kind !== 'keys' && !keepsRelationship;

/** The names that people have given to relationships which a plan removes. Documents have no place for them. */
export const listLostNames = ({ embeddings }: Plan): readonly string[] =>
  [...embeddings.values()]
    .flat()
    .filter(isEmbeddedWhole)
    .flatMap(({ relationship: { name } }) => (name && !isDefaultRelationshipName(name) ? name : []));

/** The number of copies multiplies with each level, so it is limited. */
const mostCopiesInOneEntity = 1000;

/** Each copy has a relationship. With a few million of them, a window runs out of memory and the model is lost. */
export const mostCopies = 300_000;

export const countAllCopies = ({ destinations }: Pick<Plan, 'destinations'>): number =>
  destinations.reduce((sum, { copies }) => sum + copies, 0);

/** The number of copies that a choice would lead to, without the cost of a whole plan. */
export const estimateCopies = (request: ModelOfTarget & DenormalizationChoices): number =>
  countAllCopies({
    destinations: listDestinations(
      request,
      Map.groupBy(findEmbeddings(request), ({ destination }) => destination.id),
    ),
  });

const atTheEnd = { replaced: [], keepsRelationship: false };

const place = ({ model, twoWayReferencing }: Denormalization, embedding: Embedding): PlacedEmbedding => {
  const { kind, relationship, source, destination } = embedding;
  if (kind !== 'document') return { ...embedding, ...atTheEnd, keepsRelationship: twoWayReferencing };

  const keys = getFieldPaths(relationship.parentField).map((path) => findOwnField(model, source, path));
  const foreignKeys = getFieldPaths(relationship.childField).map((path) => findOwnField(model, destination, path));
  const replaced = foreignKeys.flatMap((found, index) => {
    const key = keys[index];
    const isNeeded = !found || isKey(found.field) || isJoinedOtherwise(model, embedding, found.field.id);
    return key && !isNeeded ? { path: found.path, keyId: key.field.id } : [];
  });
  const isWhole = replaced.length === foreignKeys.length;

  return {
    ...embedding,
    anchor: foreignKeys[0]?.field,
    replaced: isWhole ? replaced : [],
    keepsRelationship: !isWhole,
  };
};

/**
 * Undefined for a field of a definition that the entity only shows. A reference may be meant by the id of its
 * definition.
 */
const findOwnField = (model: Model, entity: Entity, path: IdPath) => {
  const { content, path: root } = getContent(model, entity);
  const fields = indexFields(content);
  const holder = fields.get(path.at(-2) ?? '');
  const found = isReference(holder?.field) ? holder : fields.get(path.at(-1) ?? '');
  const isOwn = found && path[root.length] === found.path[1] && found.path[1] !== content.definitions?.id;

  return isOwn && !isSubschema(found.field)
    ? { field: found.field, path: [...root, ...found.path.slice(1)] }
    : undefined;
};

const isJoinedOtherwise = (model: Model, { relationship, destination }: Embedding, id: Id): boolean =>
  relationshipsOf(model, destination.id).some(
    (other) => other !== relationship && getFieldPaths(other.childField).some((path) => path.includes(id)),
  );

const isKey = (field: Field): boolean => isPrimaryKey(field) || hasCompositeKey(field);

export const primaryKeyMarks = ['primaryKey', 'compositePrimaryKey', 'partitionKey', 'sortKey', 'containerLevelKey'];

export const isPrimaryKey = (field: Field): boolean =>
  primaryKeyMarks.some((mark) => getProperty(field, mark) === true);

export const listKeys = (model: Model, entity: Entity): readonly Field[] =>
  (getContent(model, entity).content.properties ?? []).filter(
    (field) => isPrimaryKey(field) && !field.properties?.length,
  );

/** The item that contains an entity's fields, and the beginning of their paths. */
export const getContent = (model: Model, entity: Entity): { readonly content: TreeItem; readonly path: IdPath } => ({
  content: resolveEntityReferenceDiff({ model, reference: entity }) ?? entity,
  path: isReference(entity) ? [entity.id, entity.ref ?? ''] : [entity.id],
});

/** Counts at most how many fields are copied into an entity. In a circle, all levels are counted. */
const createCounter = (model: Model, embeddings: EmbeddingsByDestination) => {
  const counts = new Map<string, number>();
  const count = (entity: Entity, levels: number): number => {
    const key = `${entity.id} ${levels}`;
    const sum =
      counts.get(key) ??
      (embeddings.get(entity.id) ?? []).reduce((total, { kind, source }) => {
        if (kind === 'keys') return total;
        const own = 1 + indexFields(getContent(model, source).content).size;
        return total + own + (levels > 0 ? count(source, levels - 1) : 0);
      }, 0);
    counts.set(key, sum);
    return sum;
  };
  return count;
};
