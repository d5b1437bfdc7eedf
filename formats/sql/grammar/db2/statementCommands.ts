import type { Unit_statementContext } from '../../../../build/parsers/db2/Db2Parser.js';
import type { DdlCommand } from '../../commands/commands.ts';
import { readColumnComment, readTableComment } from '../oracleAndDb2/comments.ts';
import { readSynonym } from '../oracleAndDb2/synonyms.ts';
import { readMaterializedView, readView } from '../oracleAndDb2/views.ts';
import { readNode, type ScriptSettings } from '../readNode.ts';
import { readAlterTable } from './alterTable.ts';
import { readColumnComments, readSchemaComment } from './comments.ts';
import { readIndex } from './indexes.ts';
import { readFunction } from './routines.ts';
import { readSchema } from './schemas.ts';
import { readSequence } from './sequences.ts';
import { readTable } from './tables.ts';
import { readDistinctType, readObjectType } from './userTypes.ts';

/** The commands of a statement. Most statements mean nothing for the model, and only had to be valid. */
export const getCommandsOfStatement = (node: Unit_statementContext, settings: ScriptSettings): readonly DdlCommand[] =>
  readNode(node.create_table(), readTable, settings) ??
  readNode(node.alter_table(), readAlterTable, settings) ??
  readNode(node.comment_on_column(), readColumnComment, settings) ??
  readNode(node.comment_on_table_or_view(), readTableComment, settings) ??
  readNode(node.comment_on_columns(), readColumnComments, settings) ??
  readNode(node.comment_on_schema(), readSchemaComment, settings) ??
  readNode(node.create_schema(), readSchema, settings) ??
  readNode(node.create_index()?.create_index_body(), readIndex, settings) ??
  readNode(node.create_view(), readView, settings) ??
  readNode(node.create_materialized_view(), readMaterializedView, settings) ??
  readNode(node.create_sequence(), readSequence, settings) ??
  readNode(node.create_synonym(), readSynonym, settings) ??
  readNode(node.create_public_synonym(), readSynonym, settings) ??
  readNode(node.create_type()?.plsql_type_source(), readObjectType, settings) ??
  readNode(node.create_distinct_type(), readDistinctType, settings) ??
  readNode(node.create_function_body(), readFunction, settings) ??
  [];
