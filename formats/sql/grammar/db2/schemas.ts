import type { Create_schemaContext } from '../../../../build/parsers/db2/Db2Parser.js';
import type { DdlCommand } from '../commands.ts';
import { readKeyword, readName } from '../oracleAndDb2/names.ts';
import type { ScriptSettings } from '../readNode.ts';

/** A schema without a name is called like its owner. */
export const readSchema = (
  node: Create_schemaContext,
  { currentSchema = '' }: ScriptSettings,
): readonly DdlCommand[] => {
  const authorizationName = readName(node.schema_authorization()?.schema_name());
  const capture = node.data_capture_clause();
  const data = {
    authorizationName,
    dataCapture: readKeyword(capture?.NONE() ?? null, capture?.CHANGES() ?? null),
    ifNotExist: node.if_not_exists() !== null,
  };
  const name = readName(node.schema_name()) || authorizationName || currentSchema;
  return [{ type: 'addSchema', data: { name, data } }];
};
