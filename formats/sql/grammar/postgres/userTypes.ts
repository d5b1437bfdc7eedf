/*
 * Turns CREATE TYPE, CREATE DOMAIN and the changes to an enumeration's values into commands.
 * Definitions of all kinds end in one helper, which wraps them in the same command and adds the
 * general description of their type. Changes to values don't pass through it: they carry just the
 * type's name and the values concerned. Columns of composite types and constraints of domains are
 * read by the code for table columns.
 */
import type {
  AlterenumstmtContext,
  Create_domain_stmtContext,
  Create_type_stmtContext,
} from '../../../../build/parsers/postgresql/PostgresParser.js';
import type { DdlProperties } from '../../parsedDdl.ts';
import type { DdlCommand } from '../../commands/commands.ts';
import { readText } from '../names.ts';
import type { ScriptSettings } from '../readNode.ts';
import { getNodeText, getValueText } from '../tokens.ts';
import { readParameters } from './clauses.ts';
import { readAttribute, readColumnConstraints } from './columns.ts';
import { readObjectName } from './names.ts';
import { getQuorvelanTypeData } from './typeTables.ts';
import { convertRowTypesToQuorvelanSupported, readType } from './types.ts';

/** Composite types, enumerations and ranges. Base types are written in C, and have no place in a model. */
export const readUserType = (node: Create_type_stmtContext, settings: ScriptSettings): readonly DdlCommand[] => {
  const created = node.created_type();
  // A statement without this part yields no command at all, rather than an empty type.
  if (!created) return [];
  const name = readObjectName(node.any_name(), settings);
  if (created.ENUM_P()) {
    const labels = created.enum_val_list()?.string_const() ?? [];
    return [define({ ...name, type: 'enum', enum: labels.map((label) => readText(getNodeText(label))) }, settings)];
  }
  if (created.RANGE()) {
    return [define({ ...name, type: 'range_udt', ...readParameters(created.definition()) }, settings)];
  }
  // Whatever is neither an enumeration nor a range is composite. A missing list of attributes
  // gives a type without rows.
  const attributes = created.table_func_element_list()?.table_func_element() ?? [];
  const rows = attributes.map((attribute) => readAttribute(attribute, settings));
  return [define({ ...name, type: 'composite', properties: { rows } }, settings)];
};

export const readDomain = (node: Create_domain_stmtContext, settings: ScriptSettings): readonly DdlCommand[] => {
  // A domain's constraints are read like a column's, so its default, collation and NOT NULL arrive
  // under the property names of columns, and are renamed below where those differ.
  const { properties, checks } = readColumnConstraints(node.column_constraint_list(), settings);
  // The base type is kept twice: `underlyingType` holds its text, `underlying` the record with
  // aliases replaced and the general description added.
  const domain = {
    ...readObjectName(node.any_name(), settings),
    type: 'domain',
    underlyingType: getValueText(node.typename()),
    underlying: convertRowTypesToQuorvelanSupported({ row: readType(node.typename()), appTarget: settings.appTarget }),
    default: properties['default'],
    collation: properties['collationRule'],
    required: properties['required'],
    checkConstraints: checks.map((check) => ({ name: check['chkConstrName'], expression: check['constrExpression'] })),
  };
  return [define(domain, settings)];
};

/** `ALTER TYPE mood ADD VALUE 'sad' BEFORE 'ok'` and `ALTER TYPE mood RENAME VALUE 'sad' TO 'blue'`. */
export const readEnumChange = (node: AlterenumstmtContext, settings: ScriptSettings): readonly DdlCommand[] => {
  const name = readObjectName(node.any_name(), settings);
  // In the order of the script: `'sad' BEFORE 'ok'` gives sad and ok, `'sad' TO 'blue'` gives sad
  // and blue. A plain ADD VALUE has only the first.
  const [value = '', other = ''] = node.string_const().map((text) => readText(getNodeText(text)));
  if (node.RENAME()) return [{ type: 'renameEnumValue', ...name, value, newValue: other }];
  // `before` and `after` are set only if the script has the keyword, so with neither of them the
  // command names no neighbour.
  return [
    {
      type: 'addEnumValue',
      ...name,
      value,
      ...(node.BEFORE() && { before: other }),
      ...(node.AFTER() && { after: other }),
    },
  ];
};

/**
 * The description is looked up by the kind, not by the type's own name: `composite`, for example,
 * is described as an object.
 */
const define = (data: DdlProperties & { readonly type: string }, { appTarget }: ScriptSettings): DdlCommand => ({
  type: 'addUserDefinedType',
  data: { ...data, quorvelanTypeData: getQuorvelanTypeData({ type: data.type, appTarget }) },
});
