/*
 * Turns a Db2 `CREATE SEQUENCE` into the one command that adds the sequence to its schema. Each
 * option becomes a small object of properties, and these are merged in the order of the script.
 * Options with a number are told apart by their key word, the others by their text. The start
 * value and the options can also be read on their own, through the two other exports.
 */
import type {
  Create_sequenceContext,
  Sequence_numberContext,
  Sequence_specContext,
  Sequence_start_clauseContext,
} from '../../../build/parsers/db2/Db2Parser.js';
import type { DdlProperties } from '../../../common/channels/ddl.ts';
import type { DdlCommand } from '../commands.ts';
import { readPathName, readWords, type ScriptSettings } from '../oracle/names.ts';
import { readSharing } from '../oracle/views.ts';
import { readNumber } from '../postgres/clauses.ts';
import { convertRowTypesToQuorvelanSupported, readDatatype } from './types.ts';

export const readSequence = (node: Create_sequenceContext, settings: ScriptSettings): readonly DdlCommand[] => {
  const { schemaName, name } = readPathName(node.sequence_name(), settings);
  const datatype = node.datatype();
  // Words are put in lower case only here: `NO CYCLE` arrives as `{ cycle: 'NO CYCLE' }` and
  // leaves as `no cycle`. Whoever calls `readSequenceOptions` directly gets them in upper case.
  const options = Object.entries(readSequenceOptions(node.sequence_spec())).map(([property, value]) => [
    property,
    typeof value === 'string' ? value.toLowerCase() : value,
  ]);
  const data = {
    sequenceName: name,
    ifNotExist: node.if_not_exists() !== null,
    start: readSequenceStart(node.sequence_start_clause()),
    sharing: readSharing(node.sharing_clause()),
    ...(datatype && { dataType: convertRowTypesToQuorvelanSupported(readDatatype(datatype)).type }),
    ...Object.fromEntries(options),
  };
  return [{ type: 'updateBucketGroupItem', groupKeyword: 'sequences', schemaName, data }];
};

/**
 * Of several start clauses the first one holds, unlike with the options. Without one the result is
 * undefined.
 */
export const readSequenceStart = (nodes: readonly Sequence_start_clauseContext[]): number | string | undefined =>
  nodes[0] && readSequenceNumber(nodes[0].sequence_number());

/** Where two options set the same property, the later one holds. */
export const readSequenceOptions = (nodes: readonly Sequence_specContext[]): DdlProperties =>
  Object.assign({}, ...nodes.map(readOption));

const readOption = (node: Sequence_specContext): DdlProperties => {
  const number = node.sequence_number();
  const value = number && readSequenceNumber(number);
  // The value is null only if no number is written. A number that can't be read would be
  // undefined, so this must not become a test for any missing value.
  if (value === null) return readWord(readWords(node));
  if (node.INCREMENT()) return { increment: value };
  // `CACHE 20` gives `numberToCache: 20`, `cacheValue: 20` and `cache: 'CACHE'`.
  if (node.CACHE()) return { numberToCache: value, cacheValue: value, cache: 'CACHE' };
  return node.MAXVALUE() ? { maxValue: value } : { minValue: value };
};

/** `NO CYCLE` and `SCALE EXTEND` have two words. That there is no limit needs no property. */
const readWord = (words: string): DdlProperties => {
  // `SCALE EXTEND` gives `{ scale: 'SCALE', scaleExtend: 'EXTEND' }`, and `SCALE` alone only the
  // first of them.
  const [option = '', extension] = words.split(' ');
  if (option === 'SCALE' || option === 'SHARD') {
    const property = option.toLowerCase();
    return { [property]: option, ...(extension && { [`${property}Extend`]: extension }) };
  }
  // The lookup goes without the negation, but the value keeps it: `NO CACHE` and `NOCACHE` are
  // both found under `CACHE`. `NO MAXVALUE` is looked up as `MAXVALUE`, which isn't in the table,
  // and so gives no property.
  const property = propertiesOfOptions[words.replace(/^NO ?/, '')];
  return property ? { [property]: words } : {};
};

const propertiesOfOptions: Readonly<Record<string, string>> = {
  CACHE: 'cache',
  CYCLE: 'cycle',
  ORDER: 'order',
  KEEP: 'keep',
  SCALE: 'scale',
  SHARD: 'shard',
  SESSION: 'type',
  GLOBAL: 'type',
};

/** The largest values stay texts: as numbers they would lose digits. */
const readSequenceNumber = (node: Sequence_numberContext): number | string | undefined =>
  readNumber(node.UNSIGNED_INTEGER().getText());
