import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { getNewGuid, type IdPath } from '../../model/ids.ts';
import { omit, withChanges } from '../../model/objects.ts';
import { type RelationshipRecord, relationshipTypes } from '../../model/relationship.ts';
import { isSubschema, isTechnicalType } from '../fieldTypes/fieldTypes.ts';
import { convertFieldToArrayItem } from '../items/convertRole.ts';
import { getRelationship } from '../items/newRelationships.ts';
import { createNameChecker } from '../names/uniqueNames.ts';
import { isReference } from '../navigation.ts';
import { joinEndNames } from '../relationships/relationshipName.ts';
import { relationshipsOf } from '../relationships/relationshipsOf.ts';
import {
  copyField,
  createFreeNames,
  fitToHolder,
  applyConvention,
  type FreeNames,
  getSubField,
} from './embeddedFields.ts';
import { type Destination, getContent, isPrimaryKey, listKeys, type PlacedEmbedding, type Plan } from './plan.ts';

/** An entity's fields with all that is embedded there. */
export interface Embedded {
  readonly entity: Entity;
  readonly properties: readonly Field[];
  /** The relationships from the copied fields to their copies. */
  readonly relationships: readonly RelationshipRecord[];
  /** The changes of paths from removed foreign keys to the copies of the keys that they led to. */
  readonly moves: readonly { readonly oldPath: IdPath; readonly newPath: IdPath }[];
}

export const embedInto = (plan: Plan, { entity, levels }: Destination): Embedded => {
  const makeUnique = createNameChecker({ fieldKeyword: 'name', siblings: relationshipsOf(plan.model, entity.id) });
  const work: Work = { plan, entity, makeUnique, relationships: [], moves: [] };
  const { content, path } = getContent(plan.model, entity);
  const embeddings = plan.embeddings.get(entity.id) ?? [];
  const visit = { work, chain: [entity], levels, embeddings };
  const properties = fillChildren(visit, { holder: content, from: path, to: path, isTop: true });

  return { entity, properties, relationships: work.relationships, moves: work.moves };
};

interface Work {
  readonly plan: Plan;
  readonly entity: Entity;
  /** Makes names of relationships unique, as an entity may be embedded several times. */
  readonly makeUnique: (name: string) => string;
  readonly relationships: RelationshipRecord[];
  readonly moves: Embedded['moves'][number][];
}

/** The state while the fields of one entity are copied: of the destination itself, or of an embedded one. */
interface Visit {
  readonly work: Work;
  /** The entities from the destination down to this one. None is embedded into itself. */
  readonly chain: readonly Entity[];
  readonly levels: number;
  /** The entities to embed into this one. */
  readonly embeddings: readonly PlacedEmbedding[];
  /** The embedding for which this entity is copied. Undefined for the destination. */
  readonly cause?: PlacedEmbedding;
}

interface Level {
  readonly holder: TreeItem;
  /** The holder's path in its own entity, and in the destination. */
  readonly from: IdPath;
  readonly to: IdPath;
  /** Whether embedded entities without a foreign key are added here, at the end. */
  readonly isTop?: boolean;
}

const fillChildren = (visit: Visit, level: Level): readonly Field[] => {
  const { embeddings, cause } = visit;
  const { properties = [] } = level.holder;
  const replaced = new Set(embeddings.flatMap((each) => each.replaced.map(({ path }) => path.at(-1))));
  const byAnchor = Map.groupBy(embeddings, ({ anchor }) => anchor?.id);
  // In some targets, the key of a document holds all its fields.
  const root = level.isTop ? properties.find((field) => field.containerLevelKey && field.properties) : undefined;
  let names: FreeNames | undefined;
  const embed = (embedding: PlacedEmbedding): Field => {
    names ??= createFreeNames(properties.filter(({ id }) => !replaced.has(id)));
    return createEmbedded(visit, { embedding, level, names });
  };

  const children = properties.flatMap((field, index): readonly Field[] => {
    const below = { holder: field, from: [...level.from, field.id], isTop: field === root };
    const fill = (to: IdPath) => fillChildren(visit, { ...below, to });
    const embedded = byAnchor.get(field.id)?.map(embed) ?? [];
    if (replaced.has(field.id)) return embedded;
    if (cause)
      return [...(field === root ? fill(level.to) : [copy(visit, { field, index, level, fill })]), ...embedded];

    return [field.properties ? withChanges(field, { properties: fill([...level.to, field.id]) }) : field, ...embedded];
  });
  const all = level.isTop && !root ? [...children, ...(byAnchor.get(undefined)?.map(embed) ?? [])] : children;
  return all.length === properties.length && all.every((field, at) => field === properties[at]) ? properties : all;
};

interface Place {
  readonly embedding: PlacedEmbedding;
  readonly level: Level;
  readonly names: FreeNames;
}

const createEmbedded = ({ work, chain, levels }: Visit, { embedding, level, names }: Place): Field => {
  const { plan } = work;
  const { kind, source } = embedding;
  const inner = [...chain, source];
  const further = kind !== 'keys' && levels > 0 ? (plan.embeddings.get(source.id) ?? []) : [];
  const embeddings = further.filter((each) => each.kind !== 'keys' && !inner.includes(each.source));
  const visit = { work, chain: inner, levels: levels - 1, embeddings, cause: embedding };
  const { content, path: from } = getContent(plan.model, source);
  const keys = kind === 'keys' ? listKeys(plan.model, source) : undefined;
  const holder = keys ? { ...content, properties: keys } : content;

  const field = getSubField({
    plan,
    embedding,
    names,
    holdsValues: keys?.length === 1,
    fill: (ids) => {
      const copies = fillChildren(visit, { holder, from, to: [...level.to, ...ids], isTop: true });
      return keys?.length === 1 ? copies.map(convertFieldToArrayItem) : copies;
    },
  });
  // Fields that are embedded further down get their types together with the one that contains them all.
  return chain.length > 1 ? field : fitToHolder(plan.target, field, level.holder);
};

interface Copying {
  readonly field: Field;
  readonly index: number;
  readonly level: Level;
  readonly fill: (path: IdPath) => readonly Field[];
}

const copy = (visit: Visit, copying: Copying): Field => {
  const { work, chain, cause } = visit;
  const { field, level, fill } = copying;
  const id = getNewGuid();
  const path = [...level.to, id];
  const own = copyField(work.plan, { field: omit(field, ['properties']), id, entity: chain.at(-1) ?? work.entity });

  const gone = chain.length === 2 ? cause?.replaced.filter(({ keyId }) => keyId === field.id) : undefined;
  for (const { path: oldPath } of gone ?? []) work.moves.push({ oldPath, newPath: path });
  // A field of several types is data itself, unless it has children.
  const isMultipleValue = field.type === 'multiple' && !field.properties?.length;
  if (field.properties && !isReference(field) && !isMultipleValue) return { ...own, properties: fill(path) };

  const holdsData = isReference(field) || isMultipleValue || !isTechnicalType(field.type);
  if (holdsData && !isSubschema(field))
    work.relationships.push(applyConvention(work.plan, 'relationship', tie(visit, copying, path)));
  return own;
};

const tie = ({ work, chain, cause }: Visit, { field, index, level }: Copying, path: IdPath): RelationshipRecord => {
  const { target } = work.plan;
  const source = chain.at(-1) ?? work.entity;
  const fieldName = field.name || `${level.holder.name ?? source.collectionName}[${index}]`;
  const mirrored = cause?.kind === 'keys' ? cause.relationship : undefined;

  return getRelationship({
    target,
    data: {
      name: work.makeUnique(
        joinEndNames(target, [source.collectionName, fieldName], [work.entity.collectionName, fieldName]),
      ),
      relationshipType: isPrimaryKey(field) ? relationshipTypes.foreignKey : relationshipTypes.foreignMaster,
      parentCollection: source.id,
      parentField: [[...level.from, field.id]],
      parentCardinality: mirrored?.childCardinality ?? '1',
      childCollection: work.entity.id,
      childField: [path],
      childCardinality: mirrored?.parentCardinality ?? '1',
      quorvelanMeta: { isDenormalized: true },
    },
  });
};
