import type { Unit_statementContext } from '../../../../build/parsers/oracle/OracleParser.js';
import type { DdlCommand } from '../../commands/commands.ts';
import { readColumnComment, readTableComment } from '../oracleAndDb2/comments.ts';
import { readIndex } from '../oracleAndDb2/indexes.ts';
import { readSynonym } from '../oracleAndDb2/synonyms.ts';
import { readMaterializedView, readView } from '../oracleAndDb2/views.ts';
import { readNode, type ScriptSettings } from '../readNode.ts';
import { readAlterTable } from './alterTable.ts';
import { readDualityView } from './dualityViews.ts';
import { readFunction } from './routines.ts';
import { readSequence } from './sequences.ts';
import { readTable } from './tables.ts';
import { readUserType } from './userTypes.ts';

/** The commands of a statement. Most statements mean nothing for the model, and only had to be valid. */
export const getCommandsOfStatement = (node: Unit_statementContext, settings: ScriptSettings): readonly DdlCommand[] =>
  readNode(node.create_table(), readTable, settings) ??
  readNode(node.alter_table(), readAlterTable, settings) ??
  readNode(node.comment_on_column(), readColumnComment, settings) ??
  readNode(node.comment_on_table_or_view(), readTableComment, settings) ??
  readNode(node.create_index()?.create_index_body(), readIndex, settings) ??
  readNode(node.create_view(), readView, settings) ??
  readNode(node.create_materialized_view(), readMaterializedView, settings) ??
  readNode(node.create_duality_view(), readDualityView, settings) ??
  readNode(node.create_sequence(), readSequence, settings) ??
  readNode(node.create_synonym(), readSynonym, settings) ??
  readNode(node.create_public_synonym(), readSynonym, settings) ??
  readNode(node.create_type()?.plsql_type_source(), readUserType, settings) ??
  readNode(node.create_function_body(), readFunction, settings) ??
  [];
