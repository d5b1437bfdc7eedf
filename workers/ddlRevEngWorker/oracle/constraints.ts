/*
 * Reads Oracle's constraints, both those behind a column and those that stand on their own in a
 * table. Behind a column, keys and `NOT NULL` become properties of that column, while checks and
 * references are collected separately. A constraint of a table is either a key or check, or a
 * foreign key, and each of these two readers returns undefined for what belongs to the other. So a
 * caller can offer every constraint to both. Both ways share the helpers for references, checks,
 * names and states.
 */
import type {
  Check_constraintContext,
  Constraint_nameContext,
  Constraint_stateContext,
  Inline_constraintContext,
  Out_of_line_constraintContext,
  References_clauseContext,
} from '../../../build/parsers/oracle/OracleParser.js';
import type { DdlProperties } from '../../../common/channels/ddl.ts';
import { getNewGuid } from '../../../model/ids.ts';
import type { DdlReference, TableConstraint } from '../commands.ts';
import { getOriginalText } from '../tokens.ts';
import { readColumnNames, readName, readObjectName, readWords, type ScriptSettings } from './names.ts';

/** What stands behind a column's type: its own properties, and what the table keeps for it. */
export interface ColumnConstraints {
  /**
   * Merged from all constraints: `NOT NULL UNIQUE` sets `required` as well as `unique` and
   * `uniqueKeyOptions`.
   */
  readonly properties: DdlProperties;
  /**
   * These don't say which column they start from, as an inline clause doesn't name it. The caller
   * has to add it.
   */
  readonly references: readonly DdlReference[];
  readonly checks: readonly DdlProperties[];
}

/** Where two constraints set the same property, the later one holds. Checks and references are all kept. */
export const readColumnConstraints = (
  nodes: readonly Inline_constraintContext[],
  settings: ScriptSettings,
): ColumnConstraints => ({
  properties: Object.assign({}, ...nodes.map(readColumnProperties)),
  references: nodes.flatMap((node) => {
    const clause = node.references_clause();
    return clause ? [readReference(clause, { name: readConstraintName(node.constraint_name()), settings })] : [];
  }),
  checks: nodes.flatMap((node) => {
    const check = readCheck(node);
    return check ? [check] : [];
  }),
});

const readColumnProperties = (node: Inline_constraintContext): DdlProperties => {
  const constraintName = readConstraintName(node.constraint_name());
  // `NOT NULL` and a plain `NULL` both come here: the first gives `required: true`, the second
  // `required: false`.
  if (node.NULL_()) return { required: node.NOT() !== null, notNullConstraintName: constraintName };
  const options = { id: getNewGuid(), constraintName, ...readConstraintState(node.constraint_state()) };
  // The merge is shallow, so a later `UNIQUE` replaces these options as a whole. The list of
  // columns is empty because the key belongs to this column alone.
  if (node.UNIQUE()) return { unique: true, uniqueKeyOptions: { ...options, compositeUniqueKey: [] } };
  if (node.PRIMARY()) return { primaryKey: true, primaryKeyOptions: { ...options, compositePrimaryKey: [] } };
  // Checks and references set no property here. `readColumnConstraints` picks them up from the
  // same nodes.
  return {};
};

/** A key or a check of a table. Foreign keys are no part of it. */
export const readTableConstraint = (node: Out_of_line_constraintContext): TableConstraint | undefined => {
  // The check goes first because it has no list of columns and names its constraint in
  // `chkConstrName` instead of `constraintName`.
  const check = readCheck(node);
  if (check) return { kind: 'chkConstr', data: check };
  const columns = readColumnNames(node.paren_column_list());
  const constraintName = readConstraintName(node.constraint_name());
  const options = { id: getNewGuid(), constraintName, ...readConstraintState(node.constraint_state()) };
  if (node.PRIMARY()) return { kind: 'primaryKey', data: { ...options, compositePrimaryKey: columns } };
  if (node.UNIQUE()) return { kind: 'uniqueKey', data: { ...options, compositeUniqueKey: columns } };
  return undefined;
};

export const readForeignKey = (
  node: Out_of_line_constraintContext,
  settings: ScriptSettings,
): (DdlReference & { readonly childFields: readonly string[] }) | undefined => {
  // Keys and checks have no such clause, which is how they are left out.
  const clause = node.foreign_key_clause();
  if (!clause) return undefined;
  const name = readConstraintName(node.constraint_name());
  const childFields = readColumnNames(clause.paren_column_list());
  return { ...readReference(clause.references_clause(), { name, settings }), childFields };
};

const readReference = (
  node: References_clauseContext,
  { name, settings }: { readonly name: string; readonly settings: ScriptSettings },
): DdlReference => {
  // A parent without a schema is looked for in the script's current schema, not in that of the
  // child table.
  const parent = readObjectName(node.tableview_name(), settings);
  // `REFERENCES b` without columns gives null rather than an empty list, so it stays visible that
  // none were written. In Oracle it then means the parent's primary key.
  const fields = node.paren_column_list();
  // `ON DELETE SET NULL` becomes `SET NULL`. Without the clause the text is empty, and
  // `relationshipInfo` is left out altogether.
  const relationshipOnDelete = readWords(node.on_delete_clause()).replace('ON DELETE ', '');
  return {
    name,
    parentDbName: parent.schemaName,
    parentTableName: parent.name,
    parentFields: fields ? readColumnNames(fields) : null,
    ...(relationshipOnDelete && { relationshipInfo: { relationshipOnDelete } }),
  };
};

/**
 * Takes any node with these two methods, so that constraints of columns and of tables can share
 * it.
 */
const readCheck = (node: {
  readonly constraint_name: () => Constraint_nameContext | null;
  readonly check_constraint: () => Check_constraintContext | null;
}): DdlProperties | undefined => {
  const check = node.check_constraint();
  if (!check) return undefined;
  const chkConstrName = readConstraintName(node.constraint_name());
  // The condition is kept as it was written. `readWords` would put it in upper case and so change
  // the texts in quotes, as in `a IN ('x')`.
  return { id: getNewGuid(), chkConstrName, constrExpression: getOriginalText(check.condition()) };
};

/**
 * Only the last part counts: of `s.c` the name is `c`. A name of one part has no further
 * expressions, so its identifier is taken.
 */
const readConstraintName = (node: Constraint_nameContext | null): string =>
  readName(node?.id_expression().at(-1) ?? node?.identifier());

/**
 * Without a state none of these properties exist. With one, a missing `RELY` or `VALIDATE` gives
 * an empty text. Of repeated clauses only the first is read.
 */
const readConstraintState = (node: Constraint_stateContext | null): DdlProperties =>
  node
    ? {
        deferClause: readWords(node.defer_clause(0)),
        rely: node._rely?.text?.toUpperCase() ?? '',
        validate: node._validate?.text?.toUpperCase() ?? '',
        indexClause: getOriginalText(node.using_index_clause(0)),
        exceptionClause: getOriginalText(node.exceptions_clause(0)),
      }
    : {};
