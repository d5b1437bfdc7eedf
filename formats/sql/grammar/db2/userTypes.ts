import type {
  Create_distinct_typeContext,
  Plsql_type_sourceContext,
  Source_typeContext,
  Type_specContext,
} from '../../../../build/parsers/db2/Db2Parser.js';
import type { ColumnType, DdlCommand } from '../../commands/commands.ts';
import { readUserType } from '../oracleAndDb2/userTypes.ts';
import { readColumnName, readName, readPathName } from '../oracleAndDb2/names.ts';
import { readPrecision } from '../oracleAndDb2/types.ts';
import type { ScriptSettings } from '../readNode.ts';
import { getImpliedDefault, getQuorvelanTypeData } from './typeTables.ts';
import { convertRowTypesToQuorvelanSupported, readColumnType, readDatatype } from './types.ts';

export const readObjectType = (node: Plsql_type_sourceContext, settings: ScriptSettings): readonly DdlCommand[] =>
  readUserType(node, settings, {
    readType: (type: Type_specContext) => convertRowTypesToQuorvelanSupported(readColumnType(type)),
    describeType: ({ type }) => getQuorvelanTypeData(type),
  });

export const readDistinctType = (
  node: Create_distinct_typeContext,
  settings: ScriptSettings,
): readonly DdlCommand[] => {
  const { schemaName, name } = readPathName(node.type_name(), settings);
  const supertype = node.supertype()?.type_name();
  const definition = {
    ...readDefinition(node),
    ...(supertype && { supertype: readPathName(supertype, settings).name.toLowerCase() }),
  };
  const quorvelanTypeData = getQuorvelanTypeData(definition.type);
  const data = { schemaName, name: name.toLowerCase(), quorvelanTypeData, ...definition };
  return [{ type: 'addUserDefinedType', data }];
};

const readDefinition = (node: Create_distinct_typeContext): ColumnType => {
  const source = node.source_type();
  if (!source) {
    const rows = node
      .type_field()
      .map((field) =>
        convertRowTypesToQuorvelanSupported({ name: readColumnName(field.column_name()), ...readColumnType(field) }),
      );
    return { type: 'object_udt', properties: { rows } };
  }
  const itemType = convertRowTypesToQuorvelanSupported(readSourceType(source));
  if (!node.ARRAY()) return { ...itemType, impliedDefault: getImpliedDefault(itemType) };
  const limit = Number.parseInt(node.UNSIGNED_INTEGER()?.getText() ?? '', 10);
  return { type: 'collection_udt', collectionType: 'varray', ...(limit && { limit }), itemType };
};

const readSourceType = (node: Source_typeContext): ColumnType => {
  const datatype = node.datatype();
  if (datatype) return readDatatype(datatype);
  return { type: readName(node.quoted_type()), ...readPrecision(node.precision_part()) };
};
