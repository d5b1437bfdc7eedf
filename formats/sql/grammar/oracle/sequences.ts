/*
 * Reads a sequence in two parts, the start value from its own clauses and all other settings from
 * the option nodes. Both are merged into one object, from which the shared `createSequence` makes
 * the commands.
 */
import type {
  Create_sequenceContext,
  Sequence_specContext,
  Sequence_start_clauseContext,
} from '../../../../build/parsers/oracle/OracleParser.js';
import type { DdlProperties } from '../../parsedDdl.ts';
import type { DdlCommand } from '../../commands/commands.ts';
import { readWords } from '../oracleAndDb2/names.ts';
import { createSequence, readSequenceWords } from '../oracleAndDb2/sequences.ts';
import type { ScriptSettings } from '../readNode.ts';
import { readNumber } from '../../../../common/readNumber.ts';

export const readSequence = (node: Create_sequenceContext, settings: ScriptSettings): readonly DdlCommand[] => {
  const start = readSequenceStart(node.sequence_start_clause());
  return createSequence(node, settings, { start, ...readSequenceOptions(node.sequence_spec()) });
};

/**
 * Only the first start clause counts. Without one the start is undefined.
 */
export const readSequenceStart = (nodes: readonly Sequence_start_clauseContext[]): number | string | undefined =>
  nodes[0] && readSignedNumber(nodes[0]);

/**
 * The sign and the digits are separate tokens, so they are joined before being read: `-` and `5`
 * become `-5`.
 */
const readSignedNumber = (node: Sequence_specContext | Sequence_start_clauseContext): number | string | undefined =>
  readNumber((node.MINUS_SIGN() ? '-' : '') + (node.UNSIGNED_INTEGER()?.getText() ?? ''));

/** If two options set the same property, the later one counts. */
export const readSequenceOptions = (nodes: readonly Sequence_specContext[]): DdlProperties =>
  Object.assign({}, ...nodes.map(readOption));

/** Dumps write `MAXVALUE 9999999999999999999999999999`, which stays a text: as a number it would lose digits. */
const readOption = (node: Sequence_specContext): DdlProperties => {
  // Read before the kind of option is known. `CACHE 20` puts 20 under two keys; options of none of
  // the four kinds below are read as words.
  const number = readSignedNumber(node);
  if (node.INCREMENT()) return { identityIncrement: number, increment: number };
  if (node.CACHE()) return { numberToCache: number, cacheValue: number, cache: 'CACHE' };
  if (node.MAXVALUE()) return { maxValue: number };
  if (node.MINVALUE()) return { minValue: number };

  return readSequenceWords(readWords(node));
};
