/*
 * Reads the constraints of columns and tables into the shape a model keeps them in. A column's
 * constraint becomes properties of its row, a reference or a check, and the caller merges these. A
 * table's constraint is either a foreign key or a key or check, which two separate functions read;
 * each gives undefined for what the other handles. Names, references, checks and index options go
 * through the same helpers in both cases, so they come out alike.
 */
import type {
  Column_constraintContext,
  Column_constraint_elementContext,
  Constraint_elementContext,
  Constraint_foreign_key_specContext,
  Constraint_referencesContext,
  Key_actionsContext,
  Key_column_listContext,
  Table_constraintContext,
} from '../../../../build/parsers/postgresql/PostgresParser.js';
import type { DdlProperties } from '../../parsedDdl.ts';
import { getNewGuid } from '../../../../model/ids.ts';
import type { DdlReference, ForeignKey, TableConstraint } from '../../commands/commands.ts';
import { readDefault, removeQuotes } from '../names.ts';
import type { ScriptSettings } from '../readNode.ts';
import { getNodeText, getOriginalText, getValueText } from '../tokens.ts';
import { readIndexParameters, readNullsDistinct, readWords } from './clauses.ts';
import { readColumnNames, readName, readObjectName } from './names.ts';
import { readIdentity } from './sequences.ts';

/** The constraints behind a column's type: its own properties, and what it adds to the table. */
export interface ColumnConstraints {
  readonly properties: DdlProperties;
  /**
   * It has no child fields, since only the caller knows the column's name.
   */
  readonly reference?: DdlReference;
  readonly check?: DdlProperties;
}

export const readColumnConstraint = (node: Column_constraintContext, settings: ScriptSettings): ColumnConstraints => {
  // A collation is no constraint element, so it must be read before the test for a missing one,
  // which would drop it.
  if (node.COLLATE()) return { properties: { collationRule: removeQuotes(getNodeText(node.any_name())) } };
  const element = node.column_constraint_element();
  if (!element) return { properties: {} };

  const name = readName(node.name());
  const references = element.constraint_references();
  // The name is undefined for an unnamed reference. It belongs to the relationship, so the
  // column's row gets nothing.
  if (references) return { properties: {}, reference: { ...readReference(references, settings), name } };
  const isNotNull = element.NOT() !== null;
  if (element.CHECK() && !isNotNull) {
    const noInherit = Boolean(element.opt_no_inherit()?.NO());
    return { properties: {}, check: createCheck({ name, expression: getOriginalText(element.a_expr()), noInherit }) };
  }
  return { properties: readColumnProperties(element, name) };
};

const readColumnProperties = (element: Column_constraint_elementContext, constraintName?: string): DdlProperties => {
  // `NOT NULL` gives true and a bare `NULL` gives false, so a column that says neither has no such
  // property.
  if (element.NULL_P()) return { required: element.NOT() !== null };
  if (element.DEFAULT()) return { default: readDefault(getValueText(element.b_expr())) };
  // An identity is written with GENERATED too, but has no expression. It passes this test and is
  // read by the one for IDENTITY below.
  const expression = element.GENERATED() && element.a_expr();
  if (expression) return { expression: getOriginalText(expression), persisted: element.STORED() !== null };
  // An identity column can't be null, so it is required even if the script doesn't say so.
  if (element.IDENTITY_P()) return { identity: readIdentity(element.optparenthesizedseqoptlist()), required: true };
  const parameters = element.constraint_index_parameters();
  if (!parameters) return {};

  const options = { ...readIndexParameters(parameters), ...readNullsDistinct(element.nulls_distinct()) };
  // A bare `UNIQUE` needs only the flag. With a name or an option, as in `UNIQUE WITH (fillfactor
  // = 90)`, a list with one record is added. That record has its own id, which is why readColumn
  // doesn't store such a definition for other columns.
  const isSaid = constraintName !== undefined || Object.keys(options).length > 0;
  const named = isSaid && [{ id: getNewGuid(), ...options, constraintName }];
  return element.PRIMARY()
    ? { primaryKey: true, ...(named && { primaryKeyOptions: named }) }
    : { unique: true, ...(named && { uniqueKeyOptions: named }) };
};

export const readForeignKey = (node: Table_constraintContext, settings: ScriptSettings): ForeignKey | undefined => {
  const element = node.constraint_element();
  const reference = element.constraint_foreign_key_spec();
  if (!reference) return undefined;
  // These are the columns of the table itself. The parent's columns are inside the reference.
  const childFields = readColumnNames(element.column_list());
  return { ...readReference(reference, settings), name: readName(node.name()), childFields };
};

const readReference = (
  node: Constraint_referencesContext | Constraint_foreign_key_specContext,
  settings: ScriptSettings,
): DdlReference => {
  const { schemaName, name } = readObjectName(node.qualified_name(), settings);
  const fields = readColumnNames(node.opt_column_list());
  // `MATCH FULL` gives 'FULL'.
  const match = readWords(node.key_match())?.replace('MATCH ', '');
  const relationshipInfo = { ...readKeyActions(node.key_actions()), ...(match && { relationshipMatch: match }) };
  return {
    parentDbName: schemaName,
    parentTableName: name,
    parentFields: fields.length > 0 ? fields : null,
    ...(Object.keys(relationshipInfo).length > 0 && { relationshipInfo }),
  };
};

const readKeyActions = (node: Key_actionsContext): DdlProperties => {
  // The node holds only the action, so `ON DELETE SET NULL` gives 'SET NULL'.
  const onDelete = readWords(node.key_delete()?.key_action());
  const onUpdate = readWords(node.key_update()?.key_action());
  return { ...(onDelete && { relationshipOnDelete: onDelete }), ...(onUpdate && { relationshipOnUpdate: onUpdate }) };
};

/** Reads a key or a check of a table. Foreign keys are read elsewhere, and models have no exclusions. */
export const readTableConstraint = (node: Table_constraintContext): TableConstraint | undefined => {
  const element = node.constraint_element();
  const name = readName(node.name());
  // Checks are finished before the options of keys are built, which would draw an id that nobody
  // uses.
  if (element.CHECK()) {
    const attributes = element.constraint_attribute_spec()?.constraint_attribute_element() ?? [];
    const expression = getOriginalText(element.a_expr());
    // For a table, NO INHERIT is one of several attributes after the check, not a clause of its
    // own as it is for a column.
    const noInherit = attributes.some((each) => each.INHERIT());
    return { kind: 'chkConstr', data: createCheck({ name, expression, noInherit }) };
  }
  const columns = readKeyColumns(element.key_column_list());
  // `UNIQUE USING INDEX ix` lists no columns, so the key has an empty list and this name instead.
  const existingIndex = readName(element.existingindex()?.name());
  const options = {
    id: getNewGuid(),
    constraintName: name,
    ...readKeyOptions(element),
    ...(element
      .key_column_list()
      ?.key_column()
      .some((column) => column.OVERLAPS()) && { withoutOverlaps: true }),
    ...(existingIndex && { existingIndex }),
  };
  if (element.PRIMARY()) return { kind: 'primaryKey', data: { ...options, compositePrimaryKey: columns } };
  if (element.UNIQUE()) return { kind: 'uniqueKey', data: { ...options, compositeUniqueKey: columns } };
  // An exclusion gets here, and the caller adds nothing for it.
  return undefined;
};

/**
 * An entry is a single column or a list of columns. Both end up in one flat list in the order they
 * were written, which matters for a composite key.
 */
const readKeyColumns = (node: Key_column_listContext | null): readonly string[] =>
  node?.key_column().flatMap((column) => readName(column.columnElem()) ?? readColumnNames(column.column_list())) ?? [];

const readKeyOptions = (element: Constraint_elementContext): DdlProperties => ({
  ...readIndexParameters(element),
  ...readNullsDistinct(element.nulls_distinct()),
});

/**
 * Both kinds of checks are made here, so they have the same properties, and every call draws a new
 * id. The name stays undefined if the script gives none.
 */
const createCheck = ({
  name,
  expression,
  noInherit,
}: {
  readonly name: string | undefined;
  readonly expression: string;
  readonly noInherit: boolean;
}): DdlProperties => ({ id: getNewGuid(), chkConstrName: name, constrExpression: expression, noInherit });
