import { getText, type TextKey } from '../../../../config/texts/getText.ts';
import type { Field } from '../../../../model/field.ts';
import { omit, textOf } from '../../../../model/objects.ts';
import { isDefaultRelationshipName } from '../../../../modelling/relationships/relationshipName.ts';
import type { Versions } from '../../../delta/delta.ts';
import { commentInline } from '../../../writing/comments.ts';
import { isItemActivated } from '../../../writing/deactivated.ts';
import { inBrackets } from '../expressions.ts';
import { commentIfDeactivated, isActive } from '../lists.ts';
import type { Change, ColumnDifference, DdlProvider, Difference, ExistingConstraint } from '../provider.ts';
import type { Column, Schema, Table } from '../sqlObjects.ts';
import { clause, joinFilled, trimmedText } from '../values.ts';

/** The default operations of all dialects. */
export const commonOperations = {
  hydrateDatabase: ({ databaseName, isActivated, properties }) => ({ name: databaseName, isActivated, properties }),
  hydrateSchema: (schema) => schema,
  hydrateJsonSchemaColumn: (field) => field,
  hydrateColumn: (column) => column,
  hydrateIndex: (index) => index,
  hydrateTable: (table) => table,
  hydrateView: (view) => view,
  hydrateViewIndex: (index) => index,
  createTableType: () => '',
  hasIndexesInside: () => false,
  hydrateAlterDatabase: (schemas) => compare(schemas),
  holdsSources: () => 'nothing',
  findHistory: () => undefined,
  addPeriod: () => [],
  dropPeriod: () => [],
  switchHistory: () => [],
  fillHistory: () => [],
  addToHistory: () => [],
  alterOptions: () => [],
  listAlterableOptions: () => [],
  fixedOptions: [],
  alterableOptionsOfColumns: [],
  canNumberRows: true,
  enforcesKeys: false,
  canRequireValues: () => true,
  refuseRows: () => [],
  refuseSecondRun: () => [],
  canMoveTable: () => true,
  changesAlone: () => false,
  sharesNames: false,
  remakeTable: () => [],
  isInTheWay: () => false,
  refuseLostValues: () => [],
  storeValues: () => [],
  undoesFailures: false,
  canConvert: () => true,
  commentIfDeactivated,
} satisfies Partial<DdlProvider>;

/** The table with its checks as comments that say why, since the database would refuse them. */
export const withoutChecks = (table: Table): Table => ({
  ...table,
  checks: table.checks.map((check) =>
    check.isActivated || check.foreign ? { ...check, isActivated: false, foreign: 'checks' } : check,
  ),
});

/** A comment in place of a default or an expression that the database would refuse, together with the whole table. */
export const writeRefusal = ({ refusal }: Field): string => clause(' ', textOf(refusal));

/**
 * What of a table the database doesn't take, with the reasons that its script has in comments. Each belongs behind the
 * name of the table.
 */
export const listRefusals = ({ columns, keys, checks, indexes }: Table): readonly string[] => {
  const parts = [
    ...keys.map(({ keyType, name, parts: own, foreign, lost, properties }) => ({
      part: joinFilled([keyType, name || `(${own.map((part) => part.name).join(', ')})`], ' '),
      foreign,
      lost: isItemActivated(properties) ? lost : undefined,
    })),
    ...checks.map(({ name, expression, foreign }) => ({
      part: joinFilled(['CHECK', name || inBrackets(expression)], ' '),
      foreign,
      lost: undefined,
    })),
    ...indexes.map(({ name, foreign, lost, properties }) => ({
      part: `INDEX ${name}`,
      foreign,
      lost: isItemActivated(properties) ? lost : undefined,
    })),
  ];
  return [
    ...columns.filter(isActive).flatMap(({ name, properties }) => {
      const refusal = textOf(properties.refusal);
      return refusal ? `.${name}: ${refusal.slice(3, -3)}` : [];
    }),
    ...parts.flatMap(({ part, foreign, lost }) => {
      if (lost !== undefined) return `: ${getText('SCRIPTS___NO_PART', { part, reason: explainLost(lost) })}`;
      return foreign ? `: ${getText('SCRIPTS___FOREIGN_PART', { part, foreign })}` : [];
    }),
  ];
};

/** @param foreign the part that the database doesn't know, if there is one */
export const refuseDefault = (field: Field, foreign?: string): Field => ({
  ...omit(field, ['default', 'defaultConstraintName']),
  refusal: explainRefusal(`DEFAULT ${String(field.default)}`, foreign),
});

/**
 * The column stays without its expression, and has to be filled in another way. Until then, rows have no value in it, so
 * none can be required.
 */
export const refuseExpression = (field: Field, foreign: string): Field => {
  const expression = trimmedText(field.expression);
  const refusal = explainRefusal(`AS ${inBrackets(expression)}`, foreign);
  return expression ? { ...omit(field, ['expression', 'required']), refusal, foreign } : field;
};

const explainRefusal = (part: string, foreign: string | undefined): string =>
  commentInline(
    foreign ? getText('SCRIPTS___FOREIGN_PART', { part, foreign }) : getText('SCRIPTS___REFUSED_PART', { part }),
  );

/** A comment on a key or an index that is deactivated since one of its columns is gone. */
export const explainLost = (name: string): string =>
  name ? getText('SCRIPTS___LOST_PART', { name }) : getText('SCRIPTS___LOST_UNKNOWN_PART');

/** A comment on a check or an index that is deactivated for this reason. */
export const explainForeign = (foreign: string): string => getText('SCRIPTS___FOREIGN', { foreign });

/** A comment on a change that no statement can make. */
export const leaveOut = (reason: TextKey, statement: string): readonly Change[] => [
  { statement, isActivated: false, leftOut: getText(reason) },
];

/** Comments on changes that existing columns can't get. */
export const refuseChanges = (statement: string): readonly Change[] =>
  statement ? awaitValues(leaveOut('SCRIPTS___REFUSED_CHANGES', statement)) : [];

/** Columns without the values that they should have. Nothing that may hold these is deleted yet. */
export const awaitValues = (changes: readonly Change[]): readonly Change[] =>
  changes.map((change) => ({ ...change, needsValues: true }));

/**
 * Whether the name is certain. A foreign key without a name gets one when its script is read, and the database may have
 * generated another one. Other constraints are found by their columns.
 */
export const hasCertainName = (
  constraint: ExistingConstraint,
  isGeneratedName: DdlProvider['isGeneratedName'],
): boolean => {
  const { kind, name } = constraint;
  return name !== '' && !(kind === 'FOREIGN KEY' && isDefaultRelationshipName(name)) && !isGeneratedName(constraint);
};

interface ColumnSpelling {
  readonly getType: (column: Column) => string;
  readonly getDefault: (column: Column) => string;
}

export const compareColumns = (
  columns: Versions<Column>,
  { getType, getDefault }: ColumnSpelling,
): ColumnDifference => ({
  ...compare(columns),
  types: withSameCase({ old: getType(columns.old), new: getType(columns.new) }),
  defaults: { old: getDefault(columns.old), new: getDefault(columns.new) },
});

/**
 * The types with the same case where they only differ in that: a user-defined type may have its name in another one.
 */
const withSameCase = (types: Versions<string>): Versions<string> =>
  isSameWithoutCase(types.old, types.new) ? { old: types.new, new: types.new } : types;

const compare = <Item extends Schema | Column>(versions: Versions<Item>): Difference<Item> => ({
  ...versions,
  isRenamed: versions.old.name !== versions.new.name,
  isDescribedAnew: versions.old.description !== versions.new.description,
});

/** Compares names, maybe with their schemas. Names without quotes are in capital letters. */
export const isSameName = (left: string, right: string): boolean => withoutCase(left) === withoutCase(right);

/** The same for dialects in which quoted names don't keep their case. */
export const isSameWithoutCase = (left: string, right: string): boolean => left.toLowerCase() === right.toLowerCase();

const withoutCase = (name: string): string =>
  name.replaceAll(/"([^"]*)"|[^"]+/g, (part, quoted?: string) =>
    quoted === undefined ? part.toUpperCase() : /^[A-Z_][A-Z\d_]*$/.test(quoted) ? quoted : part,
  );

export const differ = (versions: Versions<string>): boolean => versions.old !== versions.new;

/** The statements that aren't empty, as changes. They are active if all their owners are. */
export const changesOf = (
  owners: readonly { readonly isActivated: boolean }[],
  statements: readonly string[],
  { isDrop = false, losesData = false } = {},
): readonly Change[] =>
  statements.flatMap((statement) =>
    statement ? [{ statement, isActivated: owners.every(isActive), isDrop: isDrop || losesData, losesData }] : [],
  );
