/*
 * Reads CREATE SEQUENCE into a command, and offers the start and the options as separate readers.
 * Options with a number are told apart by their keyword, those without one by their words.
 */
import type {
  Create_sequenceContext,
  Sequence_numberContext,
  Sequence_specContext,
  Sequence_start_clauseContext,
} from '../../../../build/parsers/db2/Db2Parser.js';
import type { DdlProperties } from '../../parsedDdl.ts';
import type { DdlCommand } from '../../commands/commands.ts';
import { readWords } from '../oracleAndDb2/names.ts';
import { createSequence, readSequenceWords } from '../oracleAndDb2/sequences.ts';
import type { ScriptSettings } from '../readNode.ts';
import { readNumber } from '../../../../common/readNumber.ts';
import { getNodeText } from '../tokens.ts';
import { convertRowTypesToQuorvelanSupported, readDatatype } from './types.ts';

export const readSequence = (node: Create_sequenceContext, settings: ScriptSettings): readonly DdlCommand[] => {
  const datatype = node.datatype();
  // The data type is left out when none is written.
  return createSequence(node, settings, {
    start: readSequenceStart(node.sequence_start_clause()),
    ...(datatype && { dataType: convertRowTypesToQuorvelanSupported(readDatatype(datatype)).type }),
    ...readSequenceOptions(node.sequence_spec()),
  });
};

/**
 * If START is repeated the first one counts, and without one the result is undefined.
 */
export const readSequenceStart = (nodes: readonly Sequence_start_clauseContext[]): number | string | undefined =>
  nodes[0] && readSequenceNumber(nodes[0].sequence_number());

/** If two options set the same property, the later one counts. */
export const readSequenceOptions = (nodes: readonly Sequence_specContext[]): DdlProperties =>
  Object.assign({}, ...nodes.map(readOption));

const readOption = (node: Sequence_specContext): DdlProperties => {
  const number = node.sequence_number();
  const value = number && readSequenceNumber(number);
  // Null means that no number is written, as in NO CYCLE. Comparing with null keeps a written 0,
  // as in MINVALUE 0, on the path for numbers.
  if (value === null) return readSequenceWords(readWords(node));
  if (node.INCREMENT()) return { increment: value };
  // CACHE 20 fills both numeric properties with 20 and marks the cache as set.
  if (node.CACHE()) return { numberToCache: value, cacheValue: value, cache: 'CACHE' };
  // What is left with a number is a maximum or a minimum.
  return node.MAXVALUE() ? { maxValue: value } : { minValue: value };
};

/** The largest values stay texts: as numbers they would lose digits. */
const readSequenceNumber = (node: Sequence_numberContext): number | string | undefined => readNumber(getNodeText(node));
