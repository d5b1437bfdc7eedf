/*
 * Turns a parsed CREATE TYPE into at most one command that adds a user-defined type. The tree is
 * first reduced to a definition, which is either an object with rows or a collection with one item
 * type, and the command carries its fields beside the name, sharing and collation. Reading the
 * types of attributes and items is left to the reader that the dialect passes in, which also
 * describes the finished definition.
 */
import type { DdlProperties, ParsedRow, TypeData } from '../../parsedDdl.ts';
import type { ColumnType, DdlCommand } from '../../commands/commands.ts';
import type { ScriptSettings } from '../readNode.ts';
import { getNodeText, getOriginalText } from '../tokens.ts';
import { readName, readPathName, readWords } from './names.ts';
import type { SharedNode } from './sharedNode.ts';
import { readSharing } from './views.ts';

interface Definition extends DdlProperties {
  readonly type: string;
}

/** Reads the types that a dialect's other types consist of. These are methods, since each dialect has its own nodes. */
export interface TypeReader {
  readType(node: SharedNode<'Type_spec'>): ColumnType;
  describeType(definition: Definition): TypeData;
}

/** Reads objects and collections, without their methods. A type that is only announced is ignored. */
export const readUserType = (
  node: SharedNode<'Plsql_type_source'>,
  settings: ScriptSettings,
  types: TypeReader,
): readonly DdlCommand[] => {
  const { schemaName, name } = readPathName(node.type_name(), settings);
  const definition = readDefinition(node, types);
  if (!definition) return [];
  // The definition is spread last, so a field of it wins over one of the same name here.
  const data = {
    schemaName,
    name: name.toLowerCase(),
    sharing_clause: readSharing(node.sharing_clause()),
    collation: getOriginalText(node.default_collation_clause()).replace(/^default\s+collation\s+/i, ''),
    quorvelanTypeData: types.describeType(definition),
    ...definition,
  };
  return [{ type: 'addUserDefinedType', data }];
};

/**
 * Tries the subtype first, then object, varray and nested table. If the node is none of these, the
 * result is undefined and the caller adds no command.
 */
const readDefinition = (node: SharedNode<'Plsql_type_source'>, types: TypeReader): Definition | undefined => {
  const subtype = node.object_subtype_def();
  if (subtype) {
    // Only the bare name is kept, without its schema and in lower case like the name of the type
    // itself.
    const supertype = readPathName(subtype.type_name(), {}).name.toLowerCase();
    return { ...readObjectType(subtype, types), supertype };
  }
  const base = node.object_base_type_def();
  const object = base?.object_type_def();
  if (object) return readObjectType(object, types);
  const array = base?.varray_type_spec();
  if (array) {
    const limit = Number.parseInt(getNodeText(array.size_clause()), 10);
    return { type: 'collection_udt', collectionType: 'varray', limit, ...readItem(array.type_decl(), types) };
  }
  const table = base?.nested_table_type_spec();
  if (!table) return undefined;
  return { type: 'collection_udt', collectionType: 'nested table', ...readItem(table.type_decl(), types) };
};

const readObjectType = (
  node: SharedNode<'Object_subtype_def'> | SharedNode<'Object_type_def'>,
  types: TypeReader,
): Definition => {
  const options = node.object_type_def_opt().map(readWords).join(' ');
  return {
    type: 'object_udt',
    properties: { rows: readAttributes(node.attribute_datatype(), types) },
    ...(options && { objectOptions: options }),
  };
};

/**
 * A member without a type gives no row, and a missing node gives an empty list.
 */
const readAttributes = (node: SharedNode<'Attribute_datatype'> | null, types: TypeReader): readonly ParsedRow[] =>
  node?.object_member_spec().flatMap((member) => {
    const type = member.type_spec();
    const name = readName(member.identifier());
    return type ? [{ name, ...types.readType(type) }] : [];
  }) ?? [];

/**
 * For `TABLE OF NUMBER NOT NULL`, the item is the number type and `required` is true.
 */
const readItem = (node: SharedNode<'Type_decl'>, types: TypeReader): DdlProperties => ({
  itemType: types.readType(node.type_spec()),
  required: node.NOT() !== null,
});
