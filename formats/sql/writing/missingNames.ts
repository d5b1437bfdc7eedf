import { textOrEmpty } from '../../../model/objects.ts';
import { nameInSmallLetters } from '../../../modelling/items/idToNames.ts';
import { describeSchema } from './describeTable.ts';
import { findObjectsCalled } from './describeView.ts';
import { opaque, replaceNames, splitIntoTokens, toName } from './expressions.ts';
import { isActive } from './lists.ts';
import type { DdlJob } from './provider.ts';
import type { SqlView, Table } from './sqlObjects.ts';
import { reservedWords } from './providers/reservedWords.ts';
import { findInnerQueries, findSources, readClauses } from './queries.ts';

/** The names that a query reads and the model lacks, as far as they can be recognized with certainty. */
export const findMissingNames = (job: DdlJob, { selectStatement, schema }: SqlView): readonly string[] => {
  // Names next to a text aren't columns: `'new' state`, and `date '2020-01-01'`. Nor is the sign before one: `N'new'`.
  const statement = selectStatement.replaceAll(/\b(?:[benx]|u&)(?=')/gi, '');
  const tokens = splitIntoTokens(statement.replace(opaque, (part) => (part.startsWith("'") ? '0' : part)));
  const clauses = readClauses(tokens);
  const places = findSources(tokens, clauses);
  const sources = places.map(({ first, last, alias, source }) => {
    const found = source ? findObjectsCalled(job, source, schema) : [];
    // Columns that the view's own query gives also count as known.
    const fields = found.flatMap(({ properties }) => (properties.selectStatement ? [] : (properties.properties ?? [])));
    const known = [...fields.map((field) => nameInSmallLetters(field)), ...listBehind(tokens, last)];
    const path = tokens.slice(first, last + 1);
    return {
      last,
      name: path.join(''),
      names: [toName(tokens[last]), toName(tokens[alias])],
      columns: new Set(fields.length > 0 ? known : []),
      // In `FROM numbers(9)`, the name is that of a function.
      isMissing: source && found.length === 0 && tokens[last + 1] !== '(' && isModelled(job, path),
    };
  });

  // `(SELECT id AS client FROM orders) orders` has columns of its own.
  const innerQueries = findInnerQueries(tokens, places);
  const hasOtherColumns = tokens.some((token, place) => {
    if (!/^(?:select|with)$/i.test(token)) return /^(?:apply|pivot|unpivot)$/i.test(token);
    const before = tokens[place - 1] === '(' ? (tokens[place - 2] ?? '') : '';
    return before === ',' ? clauses[place - 1]?.clause === 'from' : innerQueryStart.test(before);
  });
  // `a AS b`, `a b`, and SQL Server's `b = a`.
  const isLabel = (place: number): boolean => {
    const [before = '', after = ''] = [tokens[place - 1], tokens[place + 1]];
    if (clauses[place]?.clause !== 'select') return clauses[place]?.clause === 'names';
    return /^(?:select|distinct|,)$/i.test(before) ? after === '=' : before !== '.' && /^(?:from|,)$/i.test(after);
  };
  const ownNames = new Set([
    ...sources.flatMap(({ names }) => names),
    ...tokens.filter((_, place) => isLabel(place)).map(toName),
  ]);
  const findOwners = (token: string, place: number): typeof sources => {
    const [before = '', after = ''] = [tokens[place - 1], tokens[place + 1]];
    const isSource = sources.some(({ last }) => last === place);
    if (isSource || !isName(token) || /^[.(]$/.test(after)) return [];
    if (before === '.') {
      const owner = toName(tokens[place - 2]);
      return innerQueries.has(owner) ? [] : sources.filter(({ names }) => names.includes(owner));
    }
    // In other places, the word may belong to the database, or name a column of an inner query.
    if (hasOtherColumns || systemColumns.test(token)) return [];
    const isShown = /^(?:select|distinct|,)$/i.test(before) && /^(?:as|from|,)$/i.test(after);
    const mayBeLost = isShown
      ? clauses[place]?.clause === 'select'
      : !ownNames.has(toName(token)) && isInCondition(tokens, place);
    return mayBeLost ? sources : [];
  };
  const columns = tokens.filter((token, place) => {
    const owners = findOwners(token, place);
    return owners.length > 0 && owners.every((owner) => owner.columns.size > 0 && !owner.columns.has(toName(token)));
  });
  // Both sides of a join must have the columns of its USING.
  const lacks = ({ columns: known }: (typeof sources)[number], token: string): boolean =>
    known.size > 0 && !known.has(toName(token));
  const joined = tokens.flatMap((token, using) => {
    const joins = /^using$/i.test(token) && tokens[using + 1] === '(';
    const right = joins ? places.findIndex(({ last, alias }) => last === using - 1 || alias === using - 1) : -1;
    const [table, left = []] = [sources[right], sources.slice(0, right)];
    if (!table) return [];
    const names = tokens.slice(using + 2, tokens.indexOf(')', using)).filter(isName);
    return names.filter((name) => lacks(table, name) || (left.length === 1 && left.every((each) => lacks(each, name))));
  });
  return [...new Set([...sources.flatMap(({ name, isMissing }) => (isMissing ? name : [])), ...columns, ...joined])];
};

/**
 * Columns that a check or a computed column names by their business names, where the database has other ones. They only
 * count in a comparison or a calculation: elsewhere, `day` may be a word of the database.
 */
export const findBusinessNames = ({ checks, columns, properties: { properties = [] } }: Table): readonly string[] => {
  const known = new Set(properties.map((field) => nameInSmallLetters(field)));
  const unknown = properties.flatMap(({ name = '' }) => (known.has(name.toLowerCase()) ? [] : name));
  if (unknown.length === 0) return [];

  const used = new Set<string>();
  const computed = columns.filter(isActive).map((column) => textOrEmpty(column.properties.expression));
  for (const expression of [...checks.filter(isActive).map((check) => check.expression), ...computed]) {
    const tokens = splitIntoTokens(expression);
    replaceNames(expression, (name, place) => {
      const [before = '', after = ''] = [tokens[place - 1], tokens[place + 1]];
      const isOperand = operandStart.test(before) && (operator.test(before) || operator.test(after));
      if (isOperand && !reservedWords.has(name.toUpperCase())) used.add(name);
      return undefined;
    });
  }
  return unknown.filter((name) => used.has(name.toLowerCase()));
};

/** Other names of a table's columns, or hints, in brackets behind it: `people p (a, b)`, `people WITH (nolock)`. */
const listBehind = (tokens: readonly string[], last: number): readonly string[] => {
  const isBetween = (token = ''): boolean => isName(token) || /^(?:as|with|use|index|partition)$/i.test(token);
  const first = tokens.findIndex((token, place) => place > last && !isBetween(token));
  return tokens[first] === '(' ? tokens.slice(first, tokens.indexOf(')', first)).map(toName) : [];
};

/** What stands before a query that others read like a table. One in a condition gives no names. */
const innerQueryStart = /^(?:\(|as|materialized|from|join|lateral)$/i;

/** Whether a name is compared, calculated, sorted by or given to a function alone: `a > 1`, `NOT a`, `lower(a)`. */
export const isInCondition = (tokens: readonly string[], place: number): boolean => {
  const [before = '', after = ''] = [tokens[place - 1], tokens[place + 1]];
  // In `f(day => 1)`, the function has the name.
  if (!conditionEnd.test(after) || (after === '=' && tokens[place + 2] === '>')) return false;
  if (before === '(' && after === ')') return !notFunction.test(tokens[place - 2] ?? '');
  return conditionStart.test(before) || (operandStart.test(before) && (operator.test(before) || operator.test(after)));
};

const conditionStart = /^(?:where|having|on|by|and|or|not|case|when)$/i;
const conditionEnd =
  /^(?:|[),;<>=!+*/-]|i?like|is|in|between|not|and|or|when|then|end|asc|desc|nulls|group|having|order|qualify|window|limit|offset|fetch|union|except|intersect|minus|where|join|left|right|inner|full|cross|natural)$/i;
/** What has other things than columns in brackets: `WITH (nolock)`, `varchar(max)`. */
const notFunction = /^(?:|\W+|with|over|option|in|\w*(?:binary|char|text))$/i;

const operator = /^(?:[<>=!+*/-]|is|in|like|between)$/i;
/** The place before an operand. It isn't behind a number or a name: `INTERVAL 1 DAY > …`. */
const operandStart = /^(?:|[(,<>=!+*/-]|and|or|not|when|then|else|like|between)$/i;

const isName = (token: string): boolean => /^[\p{L}_"`[]/u.test(token) && !reservedWords.has(token.toUpperCase());

/**
 * Whether the model should have the object. Queries also read the database's own objects, and schemas that aren't in
 * the model.
 */
const isModelled = (job: DdlJob, path: readonly string[]): boolean => {
  const [name = '', , schemaName, , databaseName] = path.toReversed();
  if (schemaName === undefined) return isName(name) && !systemTables.test(name);
  return (job.model.buckets ?? []).some(({ id }) => {
    const schema = describeSchema(job, id);
    const isMeant = schema.name.toLowerCase() === toName(schemaName);
    return isMeant && (databaseName === undefined || schema.databaseName.toLowerCase() === toName(databaseName));
  });
};

/**
 * Columns that every table of some databases has: `SELECT level, id FROM parts CONNECT BY …`, and `METADATA$FILENAME`.
 * Some functions without brackets look like one, too.
 */
const systemColumns =
  /^(?:level|connect_by_\w+|rowid|rownum|ctid|xmin|xmax|tableoid|system_user|utc_(?:date|time|timestamp))$|\$/i;

const systemTables = /^(?:dual$|(?:pg|st[lv]|sv[lv]|svcs|sys)_)/i;
