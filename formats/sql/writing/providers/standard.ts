import { listRows, textOrEmpty } from '../../../../model/objects.ts';
import { commentInline } from '../../../writing/comments.ts';
import { isItemActivated } from '../../../writing/deactivated.ts';
import { endComment, inBrackets } from '../expressions.ts';
import { isActive, writeKeyList } from '../lists.ts';
import type {
  Check,
  Constraint,
  ForeignKey,
  Key,
  KeyPart,
  Named,
  ObjectStatement,
  Properties,
  Quote,
  Schema,
  SchemaObject,
} from '../sqlObjects.ts';
import { numberOf, readNumber } from '../../../../common/readNumber.ts';
import { clause, trimmedText, when } from '../values.ts';
import { explainForeign, explainLost } from './common.ts';
import { createQueryWriter } from './viewQueries.ts';

/** Puts a name in double quotes if it needs them. */
export const quoteUnlessPlain = (name: string, reservedWords: ReadonlySet<string>): string =>
  /^[a-z_]\w*$/i.test(name) && !reservedWords.has(name.toUpperCase()) ? name : inDoubleQuotes(name);

export const inDoubleQuotes = (name: string): string => `"${name.replaceAll('"', '""')}"`;

/** Quotes a text for dialects in which a backslash escapes. */
export const quoteEscapedText = (text: string): string => `'${text.replaceAll('\\', '\\\\').replaceAll("'", "''")}'`;

export interface CreatedObject {
  /** For example `SEQUENCE`. */
  readonly kind: string;
  readonly keyword: string;
  readonly create: (fullName: string, row: Properties) => string;
  readonly alter: (fullName: string, row: Properties, before: Properties) => string;
  /** Gives the object everything that the old one with another name has. */
  readonly succeed: (fullName: string, row: Properties, oldName: string) => string;
  readonly leavesPredecessor?: boolean;
}

/** Parameters, result and body are a person's own SQL. */
export interface Routine {
  readonly kind: keyof typeof routineLists;
  readonly fullName: string;
  readonly parameters: string;
  readonly result: string;
  readonly body: string;
  readonly properties: Properties;
}

const routineLists = { FUNCTION: ['UDFs', 'functions'], PROCEDURE: ['Procedures', 'procedures'] };

/** Between dollar signs a body stays readable, unless it contains them itself. */
export const quoteBody = (body: string): string => (body.includes('$$') ? quoteEscapedText(body) : `$$\n${body}\n$$`);

interface Manners {
  readonly end: (statement: string) => string;
  /** Whether routines of the same name differ by the types of their parameters. */
  readonly hasOverloads: boolean;
}

/** Statements that all dialects write alike, apart from their quotes. */
export const createStandardSql = (quote: Quote, { end, hasOverloads }: Manners) => {
  /** The name includes the database only if that isn't the one that is in use, `from`. */
  const getFullName = (object: Pick<SchemaObject, 'name' | 'schema'> & Partial<Named>, from?: Schema): string => {
    const { name, schema, properties = {} } = object;
    const isElsewhere = from?.databaseName && schema.databaseName && from.databaseName !== schema.databaseName;
    const database = when(isElsewhere, `${quote(schema.databaseName)}.`);
    return `${database}${schema.name && `${quote(schema.name, schema)}.`}${quote(name, { properties })}`;
  };

  /** A constraint that becomes a comment only lists its remaining columns. */
  const listKeys = (parts: readonly KeyPart[], isActivated: boolean, write: (part: KeyPart) => string): string =>
    `(${writeKeyList(isActivated ? parts : parts.filter(isActive), { write })})`;

  const nameConstraint = (
    constraint: Named & Pick<Key, 'lost' | 'foreign'>,
    owner: Named,
    statement: string,
  ): Constraint => {
    const { name, isActivated, lost, foreign } = constraint;
    const why = lost === undefined ? foreign && explainForeign(foreign) : explainLost(lost);
    const reason = why ? ` ${commentInline(why)}` : '';
    return { name, isActivated, statement: `${name && `CONSTRAINT ${quote(name, owner)} `}${statement}${reason}` };
  };

  const createKeyConstraint = (key: Key, table: SchemaObject): Constraint => {
    const columns = listKeys(key.parts, key.isActivated && table.isActivated, ({ name }) => quote(name, table));
    return nameConstraint(key, table, `${key.keyType} ${columns}`);
  };

  const createCheckConstraint = (check: Check, table: SchemaObject): Constraint => {
    return nameConstraint(check, table, `CHECK ${inBrackets(check.expression)}`);
  };

  const createForeignKeyConstraint = (key: ForeignKey, { listsAll = key.isActivated } = {}): Constraint => {
    const { foreignTable, primaryTable, foreignKey, primaryKey } = key;
    // Both sides of a comment show all columns, if only one of them would lack some.
    const [count, other] = [foreignKey, primaryKey].map((parts) => parts.filter(isActive).length);
    const isWhole = count !== other || count === 0;
    const list = (parts: readonly KeyPart[], owner: SchemaObject): string =>
      listKeys(isWhole ? parts.map((part) => ({ ...part, isActivated: true })) : parts, listsAll, ({ name }) =>
        quote(name, owner),
      );
    const own = list(foreignKey, foreignTable);
    const referenced = list(primaryKey, primaryTable);
    const parent = getFullName(primaryTable, foreignTable.schema);
    return nameConstraint(key, foreignTable.schema, `FOREIGN KEY ${own} REFERENCES ${parent} ${referenced}`);
  };

  const addConstraint = ({ statement }: Constraint, table: SchemaObject): string =>
    `ALTER TABLE ${getFullName(table)} ADD ${statement}`;

  /** All rows with a name in these lists of a schema. */
  const listNamed = (schema: Schema, keywords: readonly string[]) =>
    keywords
      .flatMap((keyword) => listRows(schema.properties[keyword]))
      .flatMap((row) => {
        const name = trimmedText(row['name'] ?? row['sequenceName']);
        return name ? [{ fullName: getFullName({ ...schema, name, schema }), row }] : [];
      });

  const createEach = (
    schema: Schema,
    { kind, keyword, create, alter, succeed, leavesPredecessor }: CreatedObject,
  ): readonly ObjectStatement[] =>
    listNamed(schema, [keyword]).map(({ fullName, row }) => ({
      id: textOrEmpty(row['id']),
      name: `${kind} ${fullName}`,
      fullName,
      statement: create(fullName, row),
      row,
      alter: (before) => alter(fullName, row, before),
      succeed: (oldName) => succeed(fullName, row, oldName),
      leavesPredecessor,
      isCounter: kind === 'SEQUENCE',
      drop: end(`DROP ${kind} ${fullName}`),
      isActivated: isItemActivated(row),
    }));

  /**
   * `isChecked` tells whether the tables of a function must exist before it. No database requires that for a procedure.
   */
  const createRoutines = (
    schema: Schema,
    create: (routine: Routine) => string,
    isChecked: (routine: Routine) => boolean = () => true,
  ): readonly ObjectStatement[] =>
    (['FUNCTION', 'PROCEDURE'] as const).flatMap((kind) =>
      listNamed(schema, routineLists[kind]).flatMap(({ fullName, row }) => {
        const parameters = endComment(trimmedText(row['args']));
        const body = trimmedText(row['body']);
        const result = trimmedText(row['result'] ?? row['returnType']);
        const routine = { kind, fullName, parameters, result, body, properties: row };
        const query = when(kind === 'FUNCTION' && isChecked(routine), body);
        if (!body) return [];
        const name = `${kind} ${fullName}`;
        const drop = end(`DROP ${name}${when(hasOverloads, `(${listTypes(parameters)})`)}`);
        return [
          {
            id: textOrEmpty(row['id']),
            row,
            name,
            fullName,
            statement: create(routine),
            drop,
            isActivated: isItemActivated(row),
            query,
          },
        ];
      }),
    );

  return {
    createEach,
    createRoutines,
    getFullName,
    listKeys,
    nameConstraint,
    createKeyConstraint,
    createCheckConstraint,
    createForeignKeyConstraint,
    addConstraint,
    ...createQueryWriter(quote, getFullName),
  };
};

/** The types of the parameters without names, from `a int, b decimal(9, 2)`. */
const listTypes = (parameters: string): string =>
  parameters
    .split(/,(?![^(]*\))/)
    .map((parameter) => parameter.trim().replace(/^\S+\s+/, ''))
    .join(', ');

/** The start and the step of a column that numbers itself, if they are given. Two zeros are two empty fields. */
export const readCounter = (specification: unknown) => {
  const [counter] = listRows(specification);
  // The smallest BIGINT is a text, since a number would lose digits.
  const given = counter?.['identitySeed'] ?? counter?.['start_num'] ?? counter?.['start'];
  const start = typeof given === 'string' ? readNumber(given) : numberOf(given);
  const step = numberOf(counter?.['identityIncrement'] ?? counter?.['step_num'] ?? counter?.['step']);
  return start || step || (start === 0 && step === undefined) ? { start, step: step || undefined } : undefined;
};

/** For dialects that need both numbers. */
export const getIdentity = (specification: unknown): string => {
  const counter = readCounter(specification);
  return counter ? ` IDENTITY(${counter.start ?? 1}, ${counter.step ?? 1})` : '';
};

export const writeSequenceSteps = (sequence: Properties): string =>
  clause(' START WITH ', numberOf(sequence['start'])) + writeSequenceStep(sequence);

/** Only if it has changed: otherwise the sequence would begin again with numbers that it has given before. */
export const getNewStart = (sequence: Properties, before: Properties): number | undefined => {
  const [old, start] = [before, sequence].map((row) => numberOf(row['start']));
  return start === old ? undefined : start;
};

export const writeSequenceStep = ({ increment }: Properties): string =>
  clause(' INCREMENT BY ', numberOf(increment) || '');
