/*
 * Turns the constraints of columns and tables into the properties, checks and references from
 * which commands are built. Those behind a column are folded into one set of properties, with
 * checks and references collected beside it. Those of a table go through two functions, one for
 * keys and checks and one for foreign keys, and each gives undefined for what it doesn't handle.
 * Both ways share the readers of names, checks, states and references. A reference describes the
 * parent's side only, so the columns of the child must be added by whoever asks for it.
 */
import type { ParserRuleContext } from 'antlr4ng';
import type { DdlProperties } from '../../parsedDdl.ts';
import { getNewGuid } from '../../../../model/ids.ts';
import type { DdlReference, ForeignKey, TableConstraint } from '../../commands/commands.ts';
import type { ScriptSettings } from '../readNode.ts';
import { getOriginalText } from '../tokens.ts';
import { readColumnNames, readName, readObjectName, readWords } from './names.ts';
import type { SharedNode } from './sharedNode.ts';

/** The constraints behind a column's type: its own properties, and what it adds to the table. */
export interface ColumnConstraints {
  readonly properties: DdlProperties;
  readonly references: readonly DdlReference[];
  readonly checks: readonly DdlProperties[];
}

/** If two constraints set the same property, the later one counts. Checks and references are all kept. */
export const readColumnConstraints = (
  nodes: readonly SharedNode<'Inline_constraint'>[],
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

const readColumnProperties = (node: SharedNode<'Inline_constraint'>): DdlProperties => {
  const constraintName = readConstraintName(node.constraint_name());
  // `NOT NULL` makes the column required, and a bare `NULL` states that it isn't. The flag is set
  // in both cases, so the later of the two wins when the properties are merged.
  if (node.NULL_()) return { required: node.NOT() !== null, notNullConstraintName: constraintName };
  const options = { id: getNewGuid(), constraintName, ...readConstraintState(node.constraint_state()) };
  // The list of a composite key stays empty, because the key covers just the column that it is
  // written behind. readTableConstraint fills the same list for keys of a table.
  if (node.UNIQUE()) return { unique: true, uniqueKeyOptions: { ...options, compositeUniqueKey: [] } };
  if (node.PRIMARY()) return { primaryKey: true, primaryKeyOptions: { ...options, compositePrimaryKey: [] } };
  // Checks and references end here and add no property, since readColumnConstraints collects them
  // separately.
  return {};
};

/** Reads a key or a check of a table. Foreign keys are read elsewhere. */
export const readTableConstraint = (node: SharedNode<'Out_of_line_constraint'>): TableConstraint | undefined => {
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
  node: SharedNode<'Out_of_line_constraint'>,
  settings: ScriptSettings,
): ForeignKey | undefined => {
  const clause = node.foreign_key_clause();
  if (!clause) return undefined;
  // Db2 also takes `FOREIGN KEY name (column)`.
  const ownName = 'constraint_name' in clause ? readConstraintName(clause.constraint_name()) : '';
  // The name after CONSTRAINT goes first. A missing name is still read as a string, so `||` is
  // needed here: `??` would never reach the second name.
  const name = readConstraintName(node.constraint_name()) || ownName;
  const childFields = readColumnNames(clause.paren_column_list());
  return { ...readReference(clause.references_clause(), { name, settings }), childFields };
};

const readReference = (
  node: SharedNode<'References_clause'>,
  { name, settings }: { readonly name: string; readonly settings: ScriptSettings },
): DdlReference => {
  const parent = readObjectName(node.tableview_name(), settings);
  const fields = node.paren_column_list();
  // The delete clause may be one node or a list: flat() makes a list of both, and readAction takes
  // the first. The update clause isn't in both dialects, so its method is looked for before the
  // call.
  const relationshipInfo = {
    ...readAction('relationshipOnDelete', [node.on_delete_clause()].flat()),
    ...readAction('relationshipOnUpdate', 'on_update_clause' in node ? node.on_update_clause() : []),
  };
  // A reference without columns, such as `REFERENCES dept`, gives null for the parent's fields and
  // not an empty list. The actions are left out entirely if none is written.
  return {
    name,
    parentDbName: parent.schemaName,
    parentTableName: parent.name,
    parentFields: fields ? readColumnNames(fields) : null,
    ...(Object.keys(relationshipInfo).length > 0 && { relationshipInfo }),
  };
};

/** `ON DELETE SET NULL` is "SET NULL". */
const readAction = (property: string, [clause]: readonly (ParserRuleContext | null)[]): DdlProperties =>
  clause ? { [property]: readWords(clause).replace(/^ON \w+ /, '') } : {};

const readCheck = (node: {
  readonly constraint_name: () => SharedNode<'Constraint_name'> | null;
  readonly check_constraint: () => SharedNode<'Check_constraint'> | null;
}): DdlProperties | undefined => {
  const check = node.check_constraint();
  if (!check) return undefined;
  const chkConstrName = readConstraintName(node.constraint_name());
  // `CHECK (qty > 0)` becomes `qty > 0`. Only the outer pair of parentheses goes: `CHECK ((a) OR
  // (b))` becomes `(a) OR (b)`.
  const constrExpression = getOriginalText(check)
    .replace(/^check\s*\(\s*/i, '')
    .replace(/\s*\)$/, '');
  return { id: getNewGuid(), chkConstrName, constrExpression };
};

/**
 * In a name with several parts the last one is the constraint's own, so `hr.pk_emp` gives
 * `pk_emp`. A name of one part has only the identifier.
 */
const readConstraintName = (node: SharedNode<'Constraint_name'> | null): string =>
  readName(node?.id_expression().at(-1) ?? node?.identifier());

/**
 * Without a state no keys are added to the options. With one, all five are present, and only the
 * first defer, index and exceptions clause counts.
 */
const readConstraintState = (node: SharedNode<'Constraint_state'> | null): DdlProperties =>
  node
    ? {
        deferClause: readWords(node.defer_clause(0)),
        rely: node._rely?.text?.toUpperCase() ?? '',
        validate: node._validate?.text?.toUpperCase() ?? '',
        indexClause: getOriginalText(node.using_index_clause(0)),
        exceptionClause: getOriginalText(node.exceptions_clause(0)),
      }
    : {};
