/*
 * Turns the partitioning clause of a table into the model's properties. One function picks the
 * reader for the kind that is written: range, list, hash or Db2's bounded ranges. The readers of
 * the first three also look for subpartitions, which change the kind to a composite one and add
 * the properties of the second level. Definitions of single partitions aren't taken apart but kept
 * in their original text.
 */
import type { ParserRuleContext } from 'antlr4ng';
import type { Bounded_partitionsContext } from '../../../../build/parsers/db2/Db2Parser.js';
import type { DdlProperties, Partitioning } from '../../parsedDdl.ts';
import { getNodeText, getOriginalText } from '../tokens.ts';
import { readColumnName, readColumnNames, readName } from './names.ts';
import type { SharedNode } from './sharedNode.ts';

/** Nothing for partitions that are defined by a parent or by the application: their clause is kept as text. */
export const readPartitioning = (node: SharedNode<'Table_partitioning_clauses'>): Partitioning | undefined => {
  const range = node.range_partitions();
  if (range) return readRangePartitions(range);
  const list = node.list_partitions();
  if (list) return readListPartitions(list);
  const hash = node.hash_partitions();
  if (hash) return readHashPartitions(hash);
  return 'bounded_partitions' in node ? readBoundedPartitions(node.bounded_partitions()) : undefined;
};

/** Db2's ranges, each with its start and end. */
const readBoundedPartitions = (node: Bounded_partitionsContext | null): Partitioning | undefined =>
  node
    ? {
        partitionKey: node.partition_column().map((column) => readColumnName(column.column_name())),
        partitionBy: 'range',
        range_partitions: readTexts(node.bounded_partition()).map((text) => ({ range_partition_clause: text })),
      }
    : undefined;

const readRangePartitions = (node: SharedNode<'Range_partitions'>): Partitioning => {
  // A missing interval is read as empty text, which is falsy, so the property is left out below.
  const interval = readInterval(node.interval_value());
  const common = {
    partitionKey: readColumnNames(node.paren_column_list()),
    store_in_tablespaces: readStoreIn(node.store_in_clause()),
    ...(interval && { interval }),
  };
  const partitions = readTexts(node.range_partition_clause());
  const subpartitioning = node.subpartition_by();
  // The shape differs by kind: a composite range keeps its partitions as plain texts under the
  // name for descriptions, and a simple one wraps each text in an object.
  return subpartitioning
    ? {
        ...common,
        partitionBy: 'composite range',
        range_subpartition_descs: partitions,
        ...readSubpartitioning(subpartitioning),
      }
    : {
        ...common,
        partitionBy: 'range',
        range_partitions: partitions.map((text) => ({ range_partition_clause: text })),
      };
};

const readListPartitions = (node: SharedNode<'List_partitions'>): Partitioning => {
  const partitionKey = readColumnNames(node.paren_column_list());
  const partitions = readTexts(node.list_partition_clause());
  const subpartitioning = node.subpartition_by();
  // As with ranges, only the simple form wraps each text in an object. `automatic` and the
  // tablespaces belong to that form too.
  return subpartitioning
    ? {
        partitionKey,
        partitionBy: 'composite list',
        list_subpartition_descs: partitions,
        ...readSubpartitioning(subpartitioning),
      }
    : {
        partitionKey,
        partitionBy: 'list',
        automatic: node.AUTOMATIC() !== null,
        list_partitions: partitions.map((text) => ({ list_partition_clause: text })),
        store_in_tablespaces: readStoreIn(node.store_in_clause()),
      };
};

const readHashPartitions = (node: SharedNode<'Hash_partitions'>): Partitioning => {
  const individual = node.individual_hash_partitions();
  const byQuantity = node.hash_partitions_by_quantity();
  const subpartitioning = node.subpartition_by();
  // Hash partitions are either listed one by one or given as a number. `PARTITION BY HASH (id)
  // PARTITIONS 4` has the quantity "4", as text, and no individual partitions. The branch that
  // isn't written is null, and spreading it adds nothing.
  return {
    partitionKey: readColumnNames(node.paren_column_list()),
    partitionBy: subpartitioning ? 'composite hash' : 'hash',
    hashBy: individual ? 'individual hash partitions' : 'hash partitions by quantity',
    ...(individual && {
      individual_hash_partitions: readTexts(individual.individual_hash_partition()).map((text) => ({
        individual_hash_partition: text,
      })),
    }),
    ...(byQuantity && {
      hash_partition_quantity: getNodeText(byQuantity.hash_partition_quantity()),
      compression: getOriginalText(byQuantity.table_compression() ?? byQuantity.key_compression()),
      store_in_tablespaces: readStoreIn(byQuantity.store_in_clause()),
      overflow_store_in_tablespaces: readStoreIn(byQuantity.overflow_config()?.store_in_clause()),
    }),
    ...(subpartitioning && readSubpartitioning(subpartitioning)),
  };
};

const readSubpartitioning = (node: SharedNode<'Subpartition_by'>): DdlProperties => {
  // The word and the clause are chosen together, so that the key below is read from the clause
  // that gave the word. Hash is what remains if neither range nor list is found.
  const [by, clause] = node.subpartition_by_range()
    ? ['range', node.subpartition_by_range()]
    : node.subpartition_by_list()
      ? ['list', node.subpartition_by_list()]
      : ['hash', node.subpartition_by_hash()];
  // Hash subpartitions are described in a node of their own, which is looked for first. Ranges and
  // lists have a template instead.
  return {
    subpartitionBy: by,
    subpartitionKey: readColumnNames(clause?.paren_column_list()),
    subpartition_template: getOriginalText(
      node.subpartition_by_hash()?.subpartition_by_hash_descs() ??
        (node.subpartition_by_range() ?? node.subpartition_by_list())?.subpartition_template(),
    ),
  };
};

const readTexts = (nodes: readonly ParserRuleContext[]): readonly string[] =>
  nodes.map((node) => getOriginalText(node));

/**
 * `STORE IN (ts1, ts2)` gives two objects, one for each tablespace. A missing clause gives an
 * empty list, so callers can pass null.
 */
const readStoreIn = (node: SharedNode<'Store_in_clause'> | null | undefined): readonly DdlProperties[] =>
  node?.tablespace().map((tablespace) => ({ store_in_tablespace: readName(tablespace) })) ?? [];

/**
 * Only the expression within the clause is kept: `INTERVAL (100)` gives `100`.
 */
const readInterval = (node: SharedNode<'Interval_value'> | null): string => getOriginalText(node?.expression());
