import { getText } from '../../../../config/texts/getText.ts';
import type { Field } from '../../../../model/field.ts';
import { omit, textOf } from '../../../../model/objects.ts';
import { isDefaultRelationshipName } from '../../../../modelling/relationships/relationshipName.ts';
import type { Versions } from '../../../delta/delta.ts';
import { commentInline } from '../../../writing/comments.ts';
import { inBrackets } from '../expressions.ts';
import { commentIfDeactivated, isActive } from '../lists.ts';
import type {
  Change,
  Column,
  ColumnDifference,
  DdlProvider,
  Difference,
  Schema,
  StandingConstraint,
  Table,
} from '../provider.ts';
import { clause, trimmedText } from '../values.ts';

/** What a dialect does unless it says otherwise. */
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
  hydrateAlterDatabase: (schemas) => compare(schemas),
  holdsSources: () => 'nothing',
  findHistory: () => undefined,
  switchHistory: () => [],
  fillHistory: () => [],
  addToHistory: () => [],
  canNumberRows: true,
  isInTheWay: () => false,
  canConvert: () => true,
  isDropInStatements: (changes) => changes.some((change) => isActive(change) && change.isDrop),
  commentIfDeactivated,
} satisfies Partial<DdlProvider>;

/** The database would refuse a table with checks. As comments, the rules at least stay in sight. */
export const withoutChecks = (table: Table): Table => ({
  ...table,
  checks: table.checks.map((check) => ({ ...check, isActivated: false, foreign: undefined })),
});

/** In place of a default or an expression that the database would refuse, and the whole table with it. */
export const tellOfRefusal = ({ refusal }: Field): string => clause(' ', textOf(refusal));

/** @param foreign what the database lacks of it, where that can be said */
export const refuseDefault = (field: Field, foreign?: string): Field => ({
  ...omit(field, ['default', 'defaultConstraintName']),
  refusal: explainRefusal(`DEFAULT ${String(field.default)}`, foreign),
});

/** The column is there all the same, and has to be filled by others. */
export const refuseExpression = (field: Field, foreign: string): Field => {
  const expression = trimmedText(field.expression);
  return expression
    ? { ...omit(field, ['expression']), refusal: explainRefusal(`AS ${inBrackets(expression)}`, foreign) }
    : field;
};

const explainRefusal = (part: string, foreign: string | undefined): string =>
  commentInline(
    foreign ? getText('SCRIPTS___FOREIGN_PART', { part, foreign }) : getText('SCRIPTS___REFUSED_PART', { part }),
  );

/** Behind a check, or above an index, that is a comment for that reason. */
export const explainForeign = (foreign: string): string => getText('SCRIPTS___FOREIGN', { foreign });

/** A person sees what a column lacks that stands. */
export const refuseChanges = (statements: readonly string[]): readonly Change[] => {
  const refused = statements.filter(Boolean);
  const lines = [getText('SCRIPTS___REFUSED_CHANGES'), ...refused];
  return refused.length > 0 ? changesOf([{ isActivated: false }], [lines.join('\n')]) : [];
};

/** A foreign key without a name got one when its script was read, and the database may have made up another one. */
export const hasCertainName = ({ kind, name }: StandingConstraint): boolean =>
  name !== '' && !(kind === 'FOREIGN KEY' && isDefaultRelationshipName(name));

interface ColumnSpelling {
  readonly getType: (column: Column) => string;
  readonly getDefault: (column: Column) => string;
}

export const compareColumns = (
  columns: Versions<Column>,
  { getType, getDefault }: ColumnSpelling,
): ColumnDifference => ({
  ...compare(columns),
  types: spellAlike({ old: getType(columns.old), new: getType(columns.new) }),
  defaults: { old: getDefault(columns.old), new: getDefault(columns.new) },
});

/** A type of a person's own may have a name in another case. */
const spellAlike = (types: Versions<string>): Versions<string> =>
  isSameWithoutCase(types.old, types.new) ? { old: types.new, new: types.new } : types;

const compare = <Item extends Schema | Column>(versions: Versions<Item>): Difference<Item> => ({
  ...versions,
  isRenamed: versions.old.name !== versions.new.name,
  isDescribedAnew: versions.old.description !== versions.new.description,
});

/** Also of names with their schemas. What stands in no quotes is in capital letters. */
export const isSameName = (left: string, right: string): boolean => withoutCase(left) === withoutCase(right);

/** Where quotes keep no case either. */
export const isSameWithoutCase = (left: string, right: string): boolean => left.toLowerCase() === right.toLowerCase();

const withoutCase = (name: string): string =>
  name.replaceAll(/"([^"]*)"|[^"]+/g, (part, quoted?: string) =>
    quoted === undefined ? part.toUpperCase() : /^[A-Z_][A-Z\d_]*$/.test(quoted) ? quoted : part,
  );

export const differ = (versions: Versions<string>): boolean => versions.old !== versions.new;

/** Those of the statements that aren't empty. They are on when all their owners are. */
export const changesOf = (
  owners: readonly { readonly isActivated: boolean }[],
  statements: readonly string[],
  { isDrop = false, losesData = false } = {},
): readonly Change[] =>
  statements.flatMap((statement) =>
    statement ? [{ statement, isActivated: owners.every(isActive), isDrop: isDrop || losesData, losesData }] : [],
  );
