/*
 * Turns an Oracle `CREATE SEQUENCE` into the one command that adds the sequence to its schema.
 * Each option gives its own properties, which are merged in the order of the script. The start
 * value and the options can also be read without a whole statement, through the two other exports.
 */
import type {
  Create_sequenceContext,
  Sequence_specContext,
  Sequence_start_clauseContext,
} from '../../../build/parsers/oracle/OracleParser.js';
import type { DdlProperties } from '../../../common/channels/ddl.ts';
import type { DdlCommand } from '../commands.ts';
import { readNumber } from '../postgres/clauses.ts';
import { readPathName, type ScriptSettings } from './names.ts';
import { readSharing } from './views.ts';

export const readSequence = (node: Create_sequenceContext, settings: ScriptSettings): readonly DdlCommand[] => {
  const { schemaName, name } = readPathName(node.sequence_name(), settings);
  // Only texts change here: `NOCYCLE` becomes `nocycle`, numbers pass as they are, and a large
  // number kept as text has no letters to change.
  const options = Object.entries(readSequenceOptions(node.sequence_spec())).map(([key, value]) => [
    key,
    typeof value === 'string' ? value.toLowerCase() : value,
  ]);
  const data = {
    sequenceName: name,
    ifNotExist: node.if_not_exists() !== null,
    start: readSequenceStart(node.sequence_start_clause()),
    sharing: readSharing(node.sharing_clause()),
    ...Object.fromEntries(options),
  };
  return [{ type: 'updateBucketGroupItem', groupKeyword: 'sequences', schemaName, data }];
};

/**
 * Only the first start clause counts. If there is none, `readNumber` gets an empty text.
 */
export const readSequenceStart = (nodes: readonly Sequence_start_clauseContext[]): number | string | undefined =>
  readNumber(nodes[0]?.UNSIGNED_INTEGER().getText() ?? '');

/** Where two options set the same property, the later one holds. */
export const readSequenceOptions = (nodes: readonly Sequence_specContext[]): DdlProperties =>
  Object.assign({}, ...nodes.map(readOption));

/** Dumps write `MAXVALUE 9999999999999999999999999999`, which stays a text: as a number it would lose digits. */
const readOption = (node: Sequence_specContext): DdlProperties => {
  // This is read before the kind of option is known. Options without a number ignore it.
  const number = readNumber(node.UNSIGNED_INTEGER()?.getText() ?? '');
  if (node.INCREMENT()) return { identityIncrement: number, increment: number };
  // `CACHE 20` has to be handled before the lookup below, whose table knows only `NOCACHE`.
  if (node.CACHE()) return { numberToCache: number, cacheValue: number, cache: 'CACHE' };
  if (node.MAXVALUE()) return { maxValue: number };
  if (node.MINVALUE()) return { minValue: number };

  // The words of the option, one for each child: `SCALE EXTEND` gives `{ scale: 'SCALE',
  // scaleExtend: 'EXTEND' }`.
  const [option = '', extension] = node.children.map((child) => child.getText().toUpperCase());
  if (option === 'SCALE' || option === 'SHARD') {
    const property = option.toLowerCase();
    return { [property]: option, ...(extension && { [`${property}Extend`]: extension }) };
  }
  // `NOMAXVALUE` and `NOMINVALUE` aren't in the table and so leave no trace: no limit is the same
  // as no property.
  const property = propertiesOfOptions[option];
  return property ? { [property]: option } : {};
};

/**
 * Oracle writes a negation as one word, so both forms are listed and lead to the same property.
 * `SCALE` and `SHARD` are missing because the branch above has already returned for them.
 */
const propertiesOfOptions: Readonly<Record<string, string>> = {
  NOCACHE: 'cache',
  CYCLE: 'cycle',
  NOCYCLE: 'cycle',
  ORDER: 'order',
  NOORDER: 'order',
  KEEP: 'keep',
  NOKEEP: 'keep',
  NOSCALE: 'scale',
  NOSHARD: 'shard',
  SESSION: 'type',
  GLOBAL: 'type',
};
