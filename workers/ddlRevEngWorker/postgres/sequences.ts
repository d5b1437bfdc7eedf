/*
 * Turns a parsed CREATE SEQUENCE statement of PostgreSQL into one addSequence command. Each option
 * is read into a small object of its own, and these are merged into the data, so an option that
 * isn't written leaves no key behind.
 */
import type { CreateseqstmtContext, SeqoptelemContext } from '../../../build/parsers/postgresql/PostgresParser.js';
import type { DdlProperties } from '../../../common/channels/ddl.ts';
import type { DdlCommand } from '../commands.ts';
import { splitNamePath } from '../names.ts';
import { getNodeText } from '../tokens.ts';
import { readNumber, readPersistence } from './clauses.ts';
import { readObjectName, type ScriptSettings } from './names.ts';
import { readSimpleType } from './types.ts';

export const readSequence = (node: CreateseqstmtContext, settings: ScriptSettings): readonly DdlCommand[] => {
  const { schemaName, name } = readObjectName(node.qualified_name(), settings);
  const elements = node.optseqoptlist().seqoptlist()?.seqoptelem() ?? [];
  // Where two options set the same key, the later one wins.
  const options: DdlProperties = Object.assign({}, ...elements.map(readOption));
  // Both OWNED BY NONE, which gives an empty list, and a missing OWNED BY make ownedByNone true.
  const owners = options['ownedByColumn'] as readonly unknown[] | undefined;
  const data = {
    sequenceName: name,
    schemaName,
    ifNotExist: node.IF_P() !== null,
    ...readPersistence(node.opt_temp()),
    ...options,
    ownedByNone: !owners?.length,
  };
  return [{ type: 'addSequence', data }];
};

const readOption = (node: SeqoptelemContext): DdlProperties => {
  const number = readNumber(getNodeText(node.numeric_only()));
  const type = node.simple_type_name();
  if (type) return { dataType: readSimpleType(type).type };
  if (node.CACHE()) return { cache: number };
  // CYCLE gives true and NO CYCLE gives false.
  if (node.CYCLE()) return { cycle: node.NO() === null };
  if (node.INCREMENT()) return { increment: number };
  if (node.MAXVALUE()) return { maxValue: number };
  if (node.MINVALUE()) return { minValue: number };
  if (node.OWNED()) return { ownedByColumn: readOwner(getNodeText(node.any_name())) };
  // Any other option gives an empty object, which adds nothing when merged.
  return node.START() ? { start: number } : {};
};

/** `schema.table.column`, `table.column`, or NONE. */
const readOwner = (name: string): readonly DdlProperties[] => {
  // Reversed, s.t.c starts with c and t, and the schema is ignored. NONE has a single part, so
  // table is undefined and the list stays empty.
  const [column, table] = splitNamePath(name).toReversed();
  return table ? [{ entity: table, name: column }] : [];
};
