/**
 * What a database calls a column of a query whose expression has no name. Other views and tables use that name. Nothing
 * for databases that insist on one.
 */
export const nameExpression = (dialect: string, expression: string, place: number): string | undefined => {
  if (isLikePostgres(dialect)) {
    const all = expression.match(tokens) ?? [];
    return findOwnName(all) ?? findTypeName(all) ?? '?column?';
  }
  switch (dialect) {
    case 'mysql':
    case 'mariadb':
      return expression.replace(/^'(.*)'$/s, '$1');
    case 'snowflake':
      return expression.toUpperCase();
    case 'hive':
      return `_c${place}`;
    default:
      return undefined;
  }
};

export const isLikePostgres = (dialect: string): boolean => /^(?:postgres|yugabytedb|redshift)/.test(dialect);

type Tokens = readonly string[];

const tokens = /'(?:[^']|'')*'|"(?:[^"]|"")*"|[\p{L}\d_$]+|::|\S/gu;

/** PostgreSQL takes the name of the function, or of the column behind a cast or in the ELSE of a CASE. */
const findOwnName = (all: Tokens): string | undefined => {
  const inside = openBrackets(all);
  if (inside) return findOwnName(/^select$/i.test(inside[0] ?? '') ? findFirstItem(inside.slice(1)) : inside);
  const cast = readCast(all);
  if (cast) return findOwnName(cast.value);
  if (isCase(all)) return findOwnName(partBehind(all, 'else').slice(0, -1));

  const length = all.findIndex((token, place) => (place % 2 === 0 ? !isName(token) : token !== '.'));
  const path = length < 0 ? all : all.slice(0, length);
  const name = path.at(-1);
  if (path.length % 2 === 0 || name === undefined || /^(?:null|true|false)$/i.test(name)) return undefined;
  const [next, ...rest] = all.slice(path.length);
  // Behind the arguments of a function may only be clauses of its own.
  const behind = next === '(' ? rest.slice(findEnd(rest)) : [];
  const isCall =
    next === '(' &&
    (behind.length === 0 || /^(?:over|filter|within)$/i.test(behind[0] ?? '')) &&
    findOutside(behind, (token) => !isName(token) && token !== '(') < 0;
  if (next === '[' && isWord(name, 'array')) return 'array';
  if (next !== undefined && !isCall) return undefined;
  const plain = name.startsWith('"') ? name.slice(1, -1).replaceAll('""', '"') : name.toLowerCase();
  return isCall ? (functions[plain] ?? plain) : plain;
};

/** Without a name of its own, a value is called after its type. */
const findTypeName = (all: Tokens): string | undefined => {
  const inside = openBrackets(all);
  if (inside) return findTypeName(inside);
  if (isCase(all)) return 'case';
  const cast = readCast(all);
  if (!cast) return undefined;
  const name = cast.type
    .join(' ')
    .toLowerCase()
    .replace(/ ?\(.*?\)| without time zone/g, '');
  return types[name] ?? name;
};

/** `value::type` or `CAST(value AS type)`, and nothing else around it. */
const readCast = (all: Tokens): { readonly value: Tokens; readonly type: Tokens } | undefined => {
  const sign = findOutside(all, (token) => token === '::');
  if (sign >= 0) {
    const value = all.slice(0, sign);
    const type = all.slice(sign + 1);
    const isValue =
      value.length === 1 || isCase(value) || Boolean(findOwnName(value) ?? openBrackets(value) ?? readCast(value));
    return isValue && type.every((token) => /^[\w"().,[\]]/.test(token)) ? { value, type } : undefined;
  }
  const inside = isWord(all[0], 'cast') ? openBrackets(all.slice(1)) : undefined;
  const word = inside ? findOutside(inside, (token) => isWord(token, 'as')) : -1;
  return inside && word >= 0 ? { value: inside.slice(0, word), type: inside.slice(word + 1) } : undefined;
};

/** The expression that a query for a single value begins with, or its name. */
const findFirstItem = (query: Tokens): Tokens => {
  const end = findOutside(query.toReversed(), (token) => token === ',' || isWord(token, 'from'));
  const item = end < 0 ? query : query.slice(0, query.length - end - 1);
  const name = partBehind(item, 'as');
  return name.length > 0 ? name : item;
};

const partBehind = (all: Tokens, word: string): Tokens => {
  const place = findOutside(all, (token) => isWord(token, word));
  return place < 0 ? [] : all.slice(place + 1);
};

/** The content of brackets around everything. */
const openBrackets = (all: Tokens): Tokens | undefined =>
  all[0] === '(' && findEnd(all.slice(1)) === all.length - 1 ? all.slice(1, -1) : undefined;

/** The number of tokens up to the end of a bracket that was opened before. */
const findEnd = (rest: Tokens): number => {
  let depth = 1;
  const place = rest.findIndex((token) => {
    depth += Number(token === '(') - Number(token === ')');
    return depth === 0;
  });
  return place + 1;
};

/** The last of these tokens that is in no brackets. */
const findOutside = (all: Tokens, isMeant: (token: string) => boolean): number => {
  let depth = 0;
  return all.findLastIndex((token) => {
    depth += Number(token === ')') - Number(token === '(');
    return depth === 0 && isMeant(token);
  });
};

const isCase = (all: Tokens): boolean => isWord(all[0], 'case') && isWord(all.at(-1), 'end');
const isName = (token = ''): boolean => /^(?:"|[\p{L}_])/u.test(token);
const isWord = (token: string | undefined, word: string): boolean => token?.toLowerCase() === word;

/** Names that the database replaces by those that it uses itself. */
const functions: Readonly<Record<string, string>> = { trim: 'btrim' };
const types: Readonly<Record<string, string>> = {
  int: 'int4',
  integer: 'int4',
  bigint: 'int8',
  smallint: 'int2',
  boolean: 'bool',
  real: 'float4',
  float: 'float8',
  'double precision': 'float8',
  decimal: 'numeric',
  'character varying': 'varchar',
  character: 'bpchar',
  char: 'bpchar',
  'timestamp with time zone': 'timestamptz',
  'time with time zone': 'timetz',
};
