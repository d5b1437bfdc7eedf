import { mapValues } from '../../../../common/records.ts';
import { isRecord } from '../../../../model/objects.ts';
import type { Create_schemaContext } from '../../../../build/parsers/db2/Db2Parser.js';
import type { DdlCommand } from '../../commands/commands.ts';
import { readKeyword, readName } from '../oracleAndDb2/names.ts';
import type { ScriptSettings } from '../readNode.ts';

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
  // The types of columns have schemas, too, and so do those of their items and members.
  const respell = (value: unknown): unknown => {
    if (Array.isArray(value)) return value.map(respell);
    if (!isRecord(value)) return value;
    return mapValues(value, (part, keyword) => {
      if (typeof part !== 'string') return respell(part);
      if (queryKeywords.has(keyword)) return part.replace(paddedName, '"$1"');
      return schemaKeywords.has(keyword) ? spell(part) : part;
    });
  };
  return commands.map((command) => {
    const own = respell(command) as DdlCommand;
    return own.type === 'addSchema' ? { ...own, data: { ...own.data, name: spell(own.data.name) } } : own;
  });
};

const schemaKeywords: ReadonlySet<string> = new Set(['schemaName', 'schema', 'childDbName', 'parentDbName']);
const queryKeywords: ReadonlySet<string> = new Set(['asSelect', 'selectStatement']);

/** Blanks at the end of a name in quotes mean nothing to Db2. */
const paddedName = /"([^"]*[^"\s])\s+"(?=\s*\.)/g;
