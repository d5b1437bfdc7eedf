/*
 * Turns CREATE SEQUENCE, ALTER SEQUENCE and the options of an identity column into properties of a
 * sequence. All three go through the same reading of options, where each option yields an object
 * with just the properties it sets. What a script doesn't mention is therefore absent from a
 * change, and of two options for the same property the later one counts.
 */
import type {
  AlterseqstmtContext,
  CreateseqstmtContext,
  OptparenthesizedseqoptlistContext,
  SeqoptelemContext,
  SeqoptlistContext,
} from '../../../../build/parsers/postgresql/PostgresParser.js';
import type { DdlProperties } from '../../parsedDdl.ts';
import type { DdlCommand } from '../../commands/commands.ts';
import { splitNamePath } from '../names.ts';
import type { ScriptSettings } from '../readNode.ts';
import { readNumber } from '../../../../common/readNumber.ts';
import { getNodeText } from '../tokens.ts';
import { readPersistence } from './clauses.ts';
import { readObjectName } from './names.ts';
import { readSimpleType } from './types.ts';

export const readSequence = (node: CreateseqstmtContext, settings: ScriptSettings): readonly DdlCommand[] => {
  const { schemaName, name } = readObjectName(node.qualified_name(), settings);
  // `ownedByNone` has to stand before the options, so that a written OWNED BY can replace it.
  const data = {
    sequenceName: name,
    schemaName,
    ifNotExist: node.IF_P() !== null,
    ...readPersistence(node.opt_temp()),
    ownedByNone: true,
    ...readOptions(node.optseqoptlist().seqoptlist()),
  };
  return [{ type: 'addSequence', data }];
};

/** Dumps use this statement alone to say which column a sequence belongs to. */
export const readSequenceChange = (node: AlterseqstmtContext, settings: ScriptSettings): readonly DdlCommand[] => {
  const { schemaName, name } = readObjectName(node.qualified_name(), settings);
  return [{ type: 'updateSequence', schemaName, sequenceName: name, data: readOptions(node.seqoptlist()) }];
};

/** An identity column has its own sequence. */
export const readIdentity = (node: OptparenthesizedseqoptlistContext | null): DdlProperties => {
  // `(START WITH 10)` gives start 10 and increment 1. Without any options both are 1.
  const { start = 1, increment = 1 } = readOptions(node?.seqoptlist() ?? null);
  return { identityStart: start, increment };
};

const readOptions = (node: SeqoptlistContext | null): DdlProperties =>
  Object.assign({}, ...(node?.seqoptelem().map(readOption) ?? []));

const readOption = (node: SeqoptelemContext): DdlProperties => {
  const number = readNumber(getNodeText(node.numeric_only()));
  const type = node.simple_type_name();
  if (type) return { dataType: readSimpleType(type).type };
  if (node.CACHE()) return { cache: number };
  // `CYCLE` gives true, `NO CYCLE` false.
  if (node.CYCLE()) return { cycle: node.NO() === null };
  if (node.INCREMENT()) return { increment: number };
  if (node.MAXVALUE()) return { maxValue: number };
  if (node.MINVALUE()) return { minValue: number };
  if (node.OWNED()) {
    // Both properties are set together, so that `OWNED BY NONE` also replaces an earlier owner
    // with an empty list.
    const ownedByColumn = readOwner(getNodeText(node.any_name()));
    return { ownedByColumn, ownedByNone: ownedByColumn.length === 0 };
  }
  return node.START() ? { start: number } : {};
};

/** `schema.table.column`, `table.column`, or NONE. */
const readOwner = (name: string): readonly DdlProperties[] => {
  // Reversed, the column comes first with or without a schema: `shop.orders.id` gives `id` and
  // `orders`, and the schema is dropped. `NONE` is a single part, so there is no table and the
  // list is empty.
  const [column, table] = splitNamePath(name).toReversed();
  return table ? [{ entity: table, name: column }] : [];
};
