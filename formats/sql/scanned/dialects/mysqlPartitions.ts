/*
 * Turns what follows PARTITION BY into a single object inside a `partitioning` list. One cursor
 * passes through all steps, which take the optional parts in the order of MySQL's grammar, so they
 * can't be rearranged. The method is read by the same function for partitions and subpartitions.
 */
import type { DdlProperties } from '../../parsedDdl.ts';
import type { Clause } from '../clauses.ts';
import type { Cursor } from '../cursor.ts';

/** Everything behind PARTITION BY: the method, the numbers, subpartitions, and the partitions one by one. */
export const readPartitioning: Clause = (cursor) => {
  const { type, isLinear, algorithm, expression, columns } = readMethod(cursor);
  const interval = cursor.takes('INTERVAL') && { interval: cursor.number(), time_unit: cursor.name()?.toUpperCase() };
  const partitions = cursor.takes('PARTITIONS') && cursor.number();
  const below = cursor.takes('SUBPARTITION BY') ? readMethod(cursor) : undefined;
  const subpartitions = cursor.takes('SUBPARTITIONS') && cursor.number();
  const definitions = cursor.list().map(readDefinition);

  const said = {
    partitionType: type,
    LINEAR: isLinear,
    ALGORITHM: algorithm,
    partitioning_expression: expression,
    partitioning_columns: columns,
    ...interval,
    partitions,
    subpartitionType: below?.type,
    SUBLINEAR: below?.isLinear,
    subpartitioning_expression: below?.expression ?? below?.columns,
    subpartitions,
    partition_definitions: definitions.length > 0 && definitions,
  };
  // Parts that weren't found are false or undefined here and are dropped. `HASH (a) PARTITIONS 4`
  // leaves just partitionType, partitioning_expression and partitions.
  return { partitioning: [Object.fromEntries(Object.entries(said).filter(([, value]) => value))] };
};

const readMethod = (cursor: Cursor) => {
  const isLinear = cursor.takes('LINEAR');
  const type = cursor.name()?.toUpperCase();
  const algorithm = cursor.takes('ALGORITHM') ? cursor.number() : undefined;
  // KEY lists columns even without the word COLUMNS, so `KEY (a)` fills `columns` and `RANGE (a)`
  // fills `expression`.
  const namesColumns = cursor.takes('COLUMNS') || type === 'KEY';
  // Brackets behind SYSTEM_TIME may already hold the definitions of partitions, so they are left
  // for the caller.
  const inside = type === 'SYSTEM_TIME' ? undefined : cursor.group()?.rest();
  return {
    type,
    isLinear,
    algorithm,
    expression: namesColumns ? undefined : inside,
    columns: namesColumns ? inside : undefined,
  };
};

const readDefinition = (cursor: Cursor): DdlProperties => {
  // Brackets like those of `VALUES LESS THAN (10)` stay in the text. Only a group that begins with
  // SUBPARTITION ends it.
  const partitionDefinition = cursor.textUntil(() => cursor.peek()?.items?.[0]?.word === 'SUBPARTITION');
  const subpartitionDefinition = cursor.group()?.rest();
  return { partitionDefinition, ...(subpartitionDefinition && { subpartitionDefinition }) };
};
