/*
 * Guesses the missing keys and foreign keys in three passes over the same list of entities,
 * awaiting `breathe` after each item. The first pass reads every entity into a table, and the
 * names of all tables are collected from the result. The second guesses keys and enters each table
 * into the parent index, and the third searches that index for parents. A pass has to end before
 * the next one starts, since a table may refer to another that comes later in the model.
 */
import { getProperty } from '../../model/objects.ts';
import type { Breathe } from '../../common/breathe.ts';
import { checkFeature } from '../../config/features/features.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';
import type { ModelOfTarget } from '../edits/modelOfTarget.ts';
import { createNameChecker } from '../names/uniqueNames.ts';
import { joinFields } from '../relationships/joinFields.ts';
import { relationshipsOf } from '../relationships/relationshipsOf.ts';
import { getCompositeRelationshipConstraints } from '../relationships/rules.ts';
import { estimatePrimaryKey } from './estimateKeys.ts';
import { findForeignKeys, type ForeignKey, isWholeKey } from './foreignKeys.ts';
import { createParentIndex } from './parentIndex.ts';
import { collectTableNames } from './tableNames.ts';
import { createTableReader, type Table } from './tables.ts';

export interface DiscoveryRequest extends ModelOfTarget {
  /** The entities for which keys and foreign keys are looked for. */
  readonly entityIds: ReadonlySet<Id>;
  /** Whether their parents may be any entities of the model, and not only each other. */
  readonly withOtherParents?: boolean;
  /** Less probable guesses are ignored, and no other guesses are based on them. */
  readonly leastProbability?: number;
  readonly breathe: Breathe;
  /** Called with the share that is done, from 0 to 1. */
  readonly onProgress?: (fraction: number) => void;
}

export interface Discovery {
  readonly primaryKeys: readonly DiscoveredKey[];
  readonly relationships: readonly DiscoveredRelationship[];
}

export interface DiscoveredKey {
  /** The paths of its fields, all in one entity. */
  readonly paths: readonly IdPath[];
  readonly probability: number;
}

export interface DiscoveredRelationship extends RelationshipRecord {
  readonly probability: number;
}

/** Guesses the primary keys and relationships that a model lacks, from names, types and flags alone. */
export const detectRelationshipsBySchema = async (request: DiscoveryRequest): Promise<Discovery> => {
  const { target, model, entityIds, withOtherParents, leastProbability = 0, breathe, onProgress } = request;
  // With `withOtherParents` the whole model is read and indexed, but `entityIds` still decides
  // which tables get new keys or foreign keys.
  const entities = (model.collections ?? []).filter(({ id }) => withOtherParents || entityIds.has(id));
  // Shared by all passes, which have equally many items: with 4 entities, the first item of the
  // second pass reports 5 / 12.
  let done = 0;
  const pass = async <Item, Result>(items: readonly Item[], work: (item: Item) => Result): Promise<Result[]> => {
    const results: Result[] = [];
    for (const item of items) {
      results.push(work(item));
      onProgress?.((done += 1) / (passCount * entities.length));
      await breathe();
    }
    return results;
  };

  const read = await pass(entities, createTableReader(request));
  const names = collectTableNames(read);
  const keywords = getCompositeRelationshipConstraints(target);
  // The condition limits alternate keys only. Where the target has constraint keywords, a column
  // beside the primary key needs at least one of them set on its field to become a parent.
  const index = createParentIndex(
    names,
    ({ field }) => keywords.length === 0 || keywords.some((each) => getProperty(field, each)),
  );
  const primaryKeys: DiscoveredKey[] = [];
  const tables = await pass(read, (table): Table => {
    const key = table.hasKey || !entityIds.has(table.id) ? undefined : estimatePrimaryKey(table, names);
    // A key below the limit is kept out of the table as well, so that no foreign key can be based
    // on it: with a limit of 0.6, a guess of 0.55 leaves `table.key` as it was.
    const isTaken = key !== undefined && key.probability >= leastProbability;
    if (isTaken) primaryKeys.push({ paths: key.columns.map(({ path }) => path), probability: key.probability });
    // The same object has to go into the index and on to the next pass, because `isPossible`
    // recognizes a reference to the own table by identity.
    const keyed = isTaken ? { ...table, key: key.columns } : table;
    index.add(keyed);
    return keyed;
  });
  if (checkFeature(target, 'disableRelationships')) return { primaryKeys, relationships: [] };

  const makeUnique = createNameChecker({ fieldKeyword: 'name', siblings: model.relationships });
  const relationships = await pass(tables, (table) =>
    (entityIds.has(table.id) ? findForeignKeys(table, index) : [])
      .filter((key) => key.probability >= leastProbability && !isKnown(model, key))
      .flatMap((key) => toRelationships(request, key))
      .map((relationship) => ({ ...relationship, name: makeUnique(relationship.name) })),
  );
  return { primaryKeys, relationships: relationships.flat() };
};

/**
 * Must equal the number of calls of `pass`, or the reported share wouldn't end at 1.
 */
const passCount = 3;

/** Whether these columns already have a relationship, which then takes precedence over any guess. */
const isKnown = (model: Model, { table, columns, parent }: ForeignKey): boolean => {
  const existing = relationshipsOf(model, table.id).filter(({ childCollection }) => childCollection === table.id);
  const children = existing.flatMap(({ childField }) => getFieldPaths(childField));

  // One relationship between the entities as a whole rules out every guess for that parent.
  // Otherwise the joined fields must cover all columns: if only `order_id` is joined, a guess for
  // `order_id` and `line_number` together remains.
  return (
    existing.some(({ level, parentCollection }) => level === 'entity' && parentCollection === parent.table.id) ||
    columns.every(({ field }) => children.some((path) => path.includes(field.id)))
  );
};

const toRelationships = (
  { target, model }: ModelOfTarget,
  { table, columns, parent, probability }: ForeignKey,
): readonly DiscoveredRelationship[] => {
  // A parent has at most one child if the columns are the child's whole key or one of them is
  // unique outside an array. `order_id` as one half of a key fulfils neither by itself, which
  // gives `0..n`.
  const isSingle = isWholeKey(columns, table) || columns.some(({ isUnique, isInArray }) => isUnique && !isInArray);

  return joinFields({
    target,
    model,
    parentField: parent.columns.map(({ path }) => path),
    childField: columns.map(({ path }) => path),
    childCardinality: isSingle ? '0..1' : '0..n',
  }).map((relationship) => ({ ...relationship, probability }));
};
