/*
 * Reads the columns of PostgreSQL tables and the attributes of composite types into rows. Name,
 * type and constraints are merged into one row first, and only the complete row is converted for
 * the target. References and checks of a column stay outside its row and are returned beside it.
 */
import type {
  ColumnDefContext,
  Column_constraint_listContext,
  Table_func_elementContext,
} from '../../../build/parsers/postgresql/PostgresParser.js';
import type { DdlProperties, ParsedRow } from '../../../common/channels/ddl.ts';
import type { ParsedColumn } from '../commands.ts';
import { removeQuotes } from '../names.ts';
import type { ScriptSettings } from '../readNode.ts';
import { getNodeText } from '../tokens.ts';
import { readColumnConstraint } from './constraints.ts';
import { convertRowTypesToQuorvelanSupported, readType } from './types.ts';

export const readColumn = (node: ColumnDefContext, settings: ScriptSettings): ParsedColumn => {
  const { properties, references, checks } = readColumnConstraints(node.column_constraint_list(), settings);
  // The order of the spreads matters: a property set by a constraint replaces one of the same name
  // that comes from the type.
  const row = { name: removeQuotes(getNodeText(node.colid())), ...readType(node.typename()), ...properties };
  return { row: convertRowTypesToQuorvelanSupported({ row, appTarget: settings.appTarget }), references, checks };
};

/** Where two constraints set the same property, the later one holds. */
export const readColumnConstraints = (node: Column_constraint_listContext, settings: ScriptSettings) => {
  // Unlike properties, references and checks don't replace each other: CHECK (a > 0) CHECK (a < 9)
  // gives two checks.
  const constraints = node.column_constraint().map((constraint) => readColumnConstraint(constraint, settings));
  return {
    properties: Object.assign({}, ...constraints.map(({ properties }) => properties)) as DdlProperties,
    references: constraints.flatMap(({ reference }) => reference ?? []),
    checks: constraints.flatMap(({ check }) => (check ? [check] : [])),
  };
};

/** An attribute of a composite type. */
export const readAttribute = (node: Table_func_elementContext, { appTarget }: ScriptSettings): ParsedRow => {
  // Without a COLLATE clause, the row has no collationRule at all.
  const collation = node.opt_collate_clause().any_name();
  const row = {
    name: removeQuotes(getNodeText(node.colid())),
    ...readType(node.typename()),
    ...(collation && { collationRule: removeQuotes(getNodeText(collation)) }),
  };
  return convertRowTypesToQuorvelanSupported({ row, appTarget });
};
