import type { Create_schemaContext } from '../../../../build/parsers/db2/Db2Parser.js';
import type { DdlCommand } from '../../commands/commands.ts';
import { readKeyword, readName } from '../oracleAndDb2/names.ts';
import type { ScriptSettings } from '../readNode.ts';
import { changeSchemaNames } from '../schemaNames.ts';

/** A schema without a name is named after its owner. */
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
  return [{ type: 'addSchema', data: { name, isCreated: true, data } }];
};

/**
 * Dumps pad the name of a schema to eight characters, `"SALES "`, and write `sales` elsewhere. For Db2 both are the
 * same.
 */
export const withOneSpellingOfSchemas = (commands: readonly DdlCommand[]): readonly DdlCommand[] => {
  const spellings = new Map<string, string>();
  const spell = (written: string): string => {
    const name = spellings.get(written.trimEnd().toUpperCase()) ?? written.trimEnd();
    spellings.set(name.toUpperCase(), name);
    return name;
  };
  const query = (text: string) => text.replace(paddedName, '"$1"');
  return commands.map((command) => changeSchemaNames(command, { name: spell, query }));
};

/** Blanks at the end of a name in quotes mean nothing to Db2. */
const paddedName = /"([^"]*[^"\s])\s+"(?=\s*\.)/g;
