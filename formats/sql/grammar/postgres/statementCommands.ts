/*
 * Hands a parsed statement to the function that reads its kind, and returns the commands that
 * function makes. The kinds are tried in turn: `??` goes on as long as readNode yields null or
 * undefined, so an empty list from a reader ends the search. Kinds that may also stand inside
 * CREATE SCHEMA have a chain of their own, used for whole statements and for the elements of a
 * schema. A statement that no reader takes ends in an empty list.
 */
import type {
  Create_schema_stmtContext,
  Create_table_stmtContext,
  Schema_stmtContext,
  StmtContext,
} from '../../../../build/parsers/postgresql/PostgresParser.js';
import type { DdlCommand } from '../../commands/commands.ts';
import { readNode, type ScriptSettings } from '../readNode.ts';
import { readAlterTable, readMove, readRename } from './alterTable.ts';
import { readComment } from './comments.ts';
import { readIndex } from './indexes.ts';
import { readName } from './names.ts';
import { readFunction, readProcedure } from './routines.ts';
import { readSequence, readSequenceChange } from './sequences.ts';
import {
  readForeignTable,
  readPartition,
  readTable,
  readTableOfQuery,
  readTableOfType,
  readTargetOfQuery,
} from './tables.ts';
import { readTrigger } from './triggers.ts';
import { readDomain, readEnumChange, readUserType } from './userTypes.ts';
import { readMaterializedView, readView } from './views.ts';

/** The commands of a statement. Most statements mean nothing for the model, and only had to be valid. */
export const getCommandsOfStatement = (statement: StmtContext, settings: ScriptSettings): readonly DdlCommand[] =>
  readNode(statement.commentstmt(), readComment, settings) ??
  readNode(statement.create_schema_stmt(), readSchema, settings) ??
  readNode(statement.alter_table_stmt(), readAlterTable, settings) ??
  readNode(statement.create_table_as_stmt(), readTableOfQuery, settings) ??
  readNode(statement.createforeigntablestmt(), readForeignTable, settings) ??
  readNode(statement.creatematviewstmt(), readMaterializedView, settings) ??
  readNode(statement.create_type_stmt(), readUserType, settings) ??
  readNode(statement.create_domain_stmt(), readDomain, settings) ??
  readNode(statement.alterenumstmt(), readEnumChange, settings) ??
  readNode(statement.create_function_stmt(), readFunction, settings) ??
  readNode(statement.create_procedure_stmt(), readProcedure, settings) ??
  readNode(statement.alterseqstmt(), readSequenceChange, settings) ??
  readNode(statement.rename_stmt(), readRename, settings) ??
  readNode(statement.alterobjectschemastmt(), readMove, settings) ??
  readNode(statement.select_stmt(), readTargetOfQuery, settings) ??
  readCommonStatement(statement, settings);

/** Statements that can also stand inside CREATE SCHEMA. */
const readCommonStatement = (node: StmtContext | Schema_stmtContext, settings: ScriptSettings): readonly DdlCommand[] =>
  readNode(node.create_table_stmt(), readAnyTable, settings) ??
  readNode(node.create_index_stmt(), readIndex, settings) ??
  readNode(node.create_view_stmt(), readView, settings) ??
  readNode(node.createseqstmt(), readSequence, settings) ??
  readNode(node.createtrigstmt(), readTrigger, settings) ??
  [];

/**
 * CREATE TABLE has three forms, each with its own node: a list of columns, PARTITION OF a parent,
 * and OF a type.
 */
const readAnyTable = (node: Create_table_stmtContext, settings: ScriptSettings): readonly DdlCommand[] =>
  readNode(node.create_regular_table_stmt(), readTable, settings) ??
  readNode(node.create_partition_of_parent_table_stmt(), readPartition, settings) ??
  readNode(node.create_table_of_type_stmt(), readTableOfType, settings) ??
  [];

/**
 * Objects that are created together with a schema belong to it. Without a name, the schema is named after its owner.
 */
const readSchema = (node: Create_schema_stmtContext, settings: ScriptSettings): readonly DdlCommand[] => {
  // The role is the last resort: `AUTHORIZATION shop` alone gives `shop`, but `app AUTHORIZATION
  // shop` gives `app`.
  const currentSchema = readName(node.colid() ?? node.opt_schema_name()?.colid() ?? node.rolespec());
  const statements = node.optschemaeltlist().schema_stmt();
  // `addSchema` is returned when no elements follow. Otherwise the result consists of the commands
  // of the elements, which carry the schema in their own data.
  if (statements.length === 0 && currentSchema) {
    return [{ type: 'addSchema', data: { name: currentSchema, isCreated: true, data: {} } }];
  }
  // The settings are copied with the new schema as the current one, so `CREATE SCHEMA app CREATE
  // TABLE t (a int)` puts `t` into `app`, and the statements after this one still see the caller's
  // settings.
  return statements.flatMap((statement) => readCommonStatement(statement, { ...settings, currentSchema }));
};
