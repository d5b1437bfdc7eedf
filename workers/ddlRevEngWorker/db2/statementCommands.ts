/*
 * Picks the reader for a parsed Db2 statement and returns the commands it makes. The kinds of
 * statement are tried one after another, and the first whose node is there decides the result.
 * Comments on single columns and tables, synonyms and views go to the Oracle readers. These get
 * Db2 nodes, so the Db2 grammar has to keep the rule names that those readers call.
 */
import type { Unit_statementContext } from '../../../build/parsers/db2/Db2Parser.js';
import type { DdlCommand } from '../commands.ts';
import { readColumnComment, readTableComment } from '../oracle/comments.ts';
import type { ScriptSettings } from '../oracle/names.ts';
import { readSynonym } from '../oracle/synonyms.ts';
import { readMaterializedView, readView } from '../oracle/views.ts';
import { readAlterTable } from './alterTable.ts';
import { readColumnComments } from './comments.ts';
import { readIndex } from './indexes.ts';
import { readFunction } from './routines.ts';
import { readSchema } from './schemas.ts';
import { readSequence } from './sequences.ts';
import { readTable } from './tables.ts';
import { readDistinctType, readObjectType } from './userTypes.ts';

/** What a statement means for the model. Most statements mean nothing: they had only to be valid. */
export const getCommandsOfStatement = (node: Unit_statementContext, settings: ScriptSettings): readonly DdlCommand[] =>
  read(node.create_table(), readTable, settings) ??
  read(node.alter_table(), readAlterTable, settings) ??
  read(node.comment_on_column(), readColumnComment, settings) ??
  read(node.comment_on_table_or_view(), readTableComment, settings) ??
  read(node.comment_on_columns(), readColumnComments, settings) ??
  read(node.create_schema(), readSchema, settings) ??
  read(node.create_index()?.create_index_body(), readIndex, settings) ??
  read(node.create_view(), readView, settings) ??
  read(node.create_materialized_view(), readMaterializedView, settings) ??
  read(node.create_sequence(), readSequence, settings) ??
  read(node.create_synonym(), readSynonym, settings) ??
  read(node.create_public_synonym(), readSynonym, settings) ??
  read(node.create_type()?.plsql_type_source(), readObjectType, settings) ??
  read(node.create_distinct_type(), readDistinctType, settings) ??
  read(node.create_function_body(), readFunction, settings) ??
  [];

/**
 * Undefined means "not this kind of statement" and lets the `??` chain go on. A reader that finds
 * nothing to do returns an empty list, which ends the chain. The shared type parameter makes the
 * compiler check that each reader fits its node.
 */
const read = <Node>(
  node: Node | null | undefined,
  reader: (node: Node, settings: ScriptSettings) => readonly DdlCommand[],
  settings: ScriptSettings,
): readonly DdlCommand[] | undefined => (node ? reader(node, settings) : undefined);
