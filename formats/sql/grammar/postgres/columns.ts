/*
 * Reads the columns of tables and the attributes of composite types into rows. A column's type and
 * constraints are read separately and merged, while its references and checks are handed back
 * beside the row, since they belong to the table. Simple definitions are kept in a map that
 * outlives a single call, so a repeated one needs only its name added.
 */
import type {
  ColumnDefContext,
  ColumnOptionsContext,
  Column_constraint_listContext,
  Table_func_elementContext,
} from '../../../../build/parsers/postgresql/PostgresParser.js';
import type { DdlProperties, ParsedRow } from '../../parsedDdl.ts';
import type { ColumnType, ParsedColumn } from '../../commands/commands.ts';
import { removeQuotes } from '../names.ts';
import type { ScriptSettings } from '../readNode.ts';
import { getNodeText, getOriginalText } from '../tokens.ts';
import { readColumnConstraint } from './constraints.ts';
import { convertRowTypesToQuorvelanSupported, readType } from './types.ts';

export const readColumn = (node: ColumnDefContext, settings: ScriptSettings): ParsedColumn => {
  const writtenName = getNodeText(node.colid());
  const name = removeQuotes(writtenName);
  // The key is the text after the name, so `a int NOT NULL` and `b int NOT NULL` share an entry.
  // The target is part of it because the same type can convert differently: INT has 8 bytes for
  // CockroachDB.
  const definition = `${settings.appTarget}:${getOriginalText(node).slice(writtenName.length)}`;
  const known = knownDefinitions.get(definition);
  // Definitions with references or checks are never stored, so both lists are surely empty here.
  if (known) return { row: { name, ...known }, references: [], checks: [] };

  const { properties, references, checks } = readColumnConstraints(node.column_constraint_list(), settings);
  const type = convertRowTypesToQuorvelanSupported({ row: readType(node.typename()), appTarget: settings.appTarget });
  // A serial type implies NOT NULL. The written constraints are spread last and win over both the
  // type and this default.
  const row = { ...type, ...(type.type.endsWith('serial') && { required: true }), ...properties };
  // Lists hold records with their own ids, which mustn't be shared between columns.
  const isPlain = Object.values(properties).every((value) => typeof value !== 'object');
  if (isPlain && references.length + checks.length === 0) knownDefinitions.set(definition, row);
  return { row: { name, ...row }, references, checks };
};

/** The type comes from the parent's column. */
export const readInheritedColumn = (node: ColumnOptionsContext, settings: ScriptSettings): ParsedColumn => {
  const { properties, ...others } = readColumnConstraints(node.column_constraint_list(), settings);
  return { row: { name: removeQuotes(getNodeText(node.colid())), type: '', ...properties }, ...others };
};

/** The definitions of columns that were read so far, by their text: a script has thousands, and few different ones. */
const knownDefinitions = new Map<string, ColumnType>();

/** If two constraints set the same property, the later one counts. */
export const readColumnConstraints = (node: Column_constraint_listContext, settings: ScriptSettings) => {
  const constraints = node.column_constraint().map((constraint) => readColumnConstraint(constraint, settings));
  return {
    properties: Object.assign({}, ...constraints.map(({ properties }) => properties)) as DdlProperties,
    references: constraints.flatMap(({ reference }) => reference ?? []),
    checks: constraints.flatMap(({ check }) => (check ? [check] : [])),
  };
};

/** An attribute of a composite type. */
export const readAttribute = (node: Table_func_elementContext, { appTarget }: ScriptSettings): ParsedRow => {
  const collation = node.opt_collate_clause().any_name();
  const row = {
    name: removeQuotes(getNodeText(node.colid())),
    ...readType(node.typename()),
    ...(collation && { collationRule: removeQuotes(getNodeText(collation)) }),
  };
  // The collation is added before the conversion, which therefore gets the complete row.
  return convertRowTypesToQuorvelanSupported({ row, appTarget });
};
