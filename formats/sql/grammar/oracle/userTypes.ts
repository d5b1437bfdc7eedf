/*
 * Reads CREATE TYPE through the shared reader, which gets two functions from here: one to read a
 * type, one to describe it.
 */
import type { Plsql_type_sourceContext, Type_specContext } from '../../../../build/parsers/oracle/OracleParser.js';
import type { DdlCommand } from '../../commands/commands.ts';
import { readUserType as readSharedUserType } from '../oracleAndDb2/userTypes.ts';
import type { ScriptSettings } from '../readNode.ts';
import { getQuorvelanTypeData } from './typeTables.ts';
import { convertRowTypesToQuorvelanSupported, readColumnType } from './types.ts';

export const readUserType = (node: Plsql_type_sourceContext, settings: ScriptSettings): readonly DdlCommand[] =>
  readSharedUserType(node, settings, {
    // Reading and converting go together, so the shared reader receives types with their final
    // names.
    readType: (type: Type_specContext) => convertRowTypesToQuorvelanSupported(readColumnType(type)),
    describeType: getQuorvelanTypeData,
  });
