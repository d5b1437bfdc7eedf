/*
 * Turns a parsed CREATE TYPE statement of Oracle into one addUserDefinedType command, or into none
 * when no definition is found. The definition is read first, since it decides whether there is a
 * command at all. Its fields are then merged with name, sharing and collation, and it is also
 * passed on whole to get the type data. Attributes of objects and items of collections go through
 * the same conversion of row types.
 */
import type {
  Attribute_datatypeContext,
  Object_type_def_optContext,
  Plsql_type_sourceContext,
  Type_declContext,
} from '../../../build/parsers/oracle/OracleParser.js';
import type { DdlProperties, ParsedRow } from '../../../common/channels/ddl.ts';
import type { DdlCommand } from '../commands.ts';
import { getNodeText, getOriginalText } from '../tokens.ts';
import { readName, readPathName, readWords, type ScriptSettings } from './names.ts';
import { getQuorvelanTypeData } from './typeTables.ts';
import { convertRowTypesToQuorvelanSupported, readColumnType } from './types.ts';
import { readSharing } from './views.ts';

/** Objects and collections, without their methods. A type that is only announced is nothing yet. */
export const readUserType = (node: Plsql_type_sourceContext, settings: ScriptSettings): readonly DdlCommand[] => {
  const { schemaName, name } = readPathName(node.type_name(), settings);
  const definition = readDefinition(node);
  if (!definition) return [];
  const data = {
    schemaName,
    name: name.toLowerCase(),
    sharing_clause: readSharing(node.sharing_clause()),
    collation: getOriginalText(node.default_collation_clause()).replace(/^default\s+collation\s+/i, ''),
    quorvelanTypeData: getQuorvelanTypeData(definition),
    ...definition,
  };
  return [{ type: 'addUserDefinedType', data }];
};

/**
 * Tries the forms in turn: subtype, object, varray, nested table. The first one that is there
 * decides the result; undefined makes readUserType return no command.
 */
const readDefinition = (node: Plsql_type_sourceContext): (DdlProperties & { readonly type: string }) | undefined => {
  const subtype = node.object_subtype_def();
  if (subtype) {
    // Only the supertype's own name is kept, in lower case like the name of the type itself. Its
    // schema is dropped.
    const supertype = readPathName(subtype.type_name(), {}).name.toLowerCase();
    return { ...readObjectType(subtype.attribute_datatype(), subtype.object_type_def_opt()), supertype };
  }
  const base = node.object_base_type_def();
  const object = base?.object_type_def();
  if (object) return readObjectType(object.attribute_datatype(), object.object_type_def_opt());
  const array = base?.varray_type_spec();
  if (array) {
    const limit = Number.parseInt(getNodeText(array.size_clause()), 10);
    return { type: 'collection_udt', collectionType: 'varray', limit, ...readItem(array.type_decl()) };
  }
  const table = base?.nested_table_type_spec();
  return table ? { type: 'collection_udt', collectionType: 'nested table', ...readItem(table.type_decl()) } : undefined;
};

const readObjectType = (
  attributes: Attribute_datatypeContext | null,
  options: readonly Object_type_def_optContext[],
) => ({
  type: 'object_udt',
  properties: { rows: readAttributes(attributes) },
  ...(options.length > 0 && { objectOptions: options.map(readWords).join(' ') }),
});

const readAttributes = (node: Attribute_datatypeContext | null): readonly ParsedRow[] =>
  node?.object_member_spec().flatMap((member) => {
    // A member without a type_spec gives an empty list, which flatMap drops, so only members with
    // a type become rows.
    const type = member.type_spec();
    const name = readName(member.identifier());
    return type ? [convertRowTypesToQuorvelanSupported({ name, ...readColumnType(type) })] : [];
  }) ?? [];

/**
 * TABLE OF VARCHAR2(30) NOT NULL makes required true; without the NOT it is false.
 */
const readItem = (node: Type_declContext): DdlProperties => ({
  itemType: convertRowTypesToQuorvelanSupported(readColumnType(node.type_spec())),
  required: node.NOT() !== null,
});
