/*
 * Reads the Db2 attributes of an index and hands them to the reader shared with Oracle, which
 * builds the command.
 */
import type { Create_index_bodyContext, Index_attributesContext } from '../../../../build/parsers/db2/Db2Parser.js';
import type { DdlProperties } from '../../parsedDdl.ts';
import type { DdlCommand } from '../../commands/commands.ts';
import { readIndex as readSharedIndex, readIndexColumns } from '../oracleAndDb2/indexes.ts';
import { readKeyword, readName } from '../oracleAndDb2/names.ts';
import type { ScriptSettings } from '../readNode.ts';

export const readIndex = (node: Create_index_bodyContext, settings: ScriptSettings): readonly DdlCommand[] => {
  // An index without a table clause or without properties gives an empty list, and so no extra
  // attributes.
  const properties = node.table_index_clause()?.index_properties() ?? [];
  const attributes = properties.flatMap((property) => property.index_attributes() ?? []);
  // The attributes are merged from left to right, so a repeated one overrides the earlier.
  return readSharedIndex(node, settings, Object.assign({}, ...attributes.map(readAttribute)));
};

/**
 * Sets only the properties whose clause is present; an undefined value would erase what an earlier
 * attribute set. COMPRESS NO gives indxCompress false, which differs from leaving it out.
 */
const readAttribute = (node: Index_attributesContext): DdlProperties => {
  const tablespace = node.tablespace_clause();
  const compression = node.compress_clause();
  const nullKeys = node.null_keys_clause();
  const include = node.include_clause();
  return {
    ...(tablespace && { indxTablespace: readName(tablespace.tablespace()) }),
    ...(compression && { indxCompress: compression.NO() === null }),
    ...(nullKeys && { indxNullKeys: readKeyword(nullKeys.INCLUDE(), nullKeys.EXCLUDE()) }),
    ...(include && { indxIncludeKey: readIndexColumns(include.table_index_columns()) }),
  };
};
