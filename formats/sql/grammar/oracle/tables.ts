/*
 * Reads CREATE TABLE through the reader in `oracleAndDb2`, giving it Oracle's own `readColumn` and
 * passing its commands on unchanged.
 */
import type { Create_tableContext } from '../../../../build/parsers/oracle/OracleParser.js';
import type { DdlCommand } from '../../commands/commands.ts';
import { readTable as readSharedTable } from '../oracleAndDb2/tables.ts';
import type { ScriptSettings } from '../readNode.ts';
import { readColumn } from './columns.ts';

export const readTable = (node: Create_tableContext, settings: ScriptSettings): readonly DdlCommand[] =>
  readSharedTable(node, settings, { readColumn });
