/*
 * Picks the reader for a parsed Oracle statement and returns the commands it makes for the model.
 * The kinds of statement are tried in turn until one has a node, and the readers behind it are no
 * longer asked. The script's settings are handed to each reader, which needs them for names
 * without a schema. To support another kind of statement, add a line to the chain before the empty
 * list.
 */
import type { Unit_statementContext } from '../../../build/parsers/oracle/OracleParser.js';
import type { DdlCommand } from '../commands.ts';
import { readAlterTable } from './alterTable.ts';
import { readColumnComment, readTableComment } from './comments.ts';
import { readDualityView } from './dualityViews.ts';
import { readIndex } from './indexes.ts';
import type { ScriptSettings } from './names.ts';
import { readFunction } from './routines.ts';
import { readSequence } from './sequences.ts';
import { readSynonym } from './synonyms.ts';
import { readTable } from './tables.ts';
import { readUserType } from './userTypes.ts';
import { readMaterializedView, readView } from './views.ts';

/** What a statement means for the model. Most statements mean nothing: they had only to be valid. */
export const getCommandsOfStatement = (node: Unit_statementContext, settings: ScriptSettings): readonly DdlCommand[] =>
  read(node.create_table(), readTable, settings) ??
  read(node.alter_table(), readAlterTable, settings) ??
  read(node.comment_on_column(), readColumnComment, settings) ??
  read(node.comment_on_table_or_view(), readTableComment, settings) ??
  read(node.create_index()?.create_index_body(), readIndex, settings) ??
  read(node.create_view(), readView, settings) ??
  read(node.create_materialized_view(), readMaterializedView, settings) ??
  read(node.create_duality_view(), readDualityView, settings) ??
  read(node.create_sequence(), readSequence, settings) ??
  read(node.create_synonym(), readSynonym, settings) ??
  read(node.create_public_synonym(), readSynonym, settings) ??
  read(node.create_type()?.plsql_type_source(), readUserType, settings) ??
  read(node.create_function_body(), readFunction, settings) ??
  [];

/**
 * Returns undefined only if the node is missing, so that the `??` chain moves on. An empty list
 * from a reader is an answer too and stops it.
 */
const read = <Node>(
  node: Node | null | undefined,
  reader: (node: Node, settings: ScriptSettings) => readonly DdlCommand[],
  settings: ScriptSettings,
): readonly DdlCommand[] | undefined => (node ? reader(node, settings) : undefined);
