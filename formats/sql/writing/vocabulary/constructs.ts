/*
 * Lists the syntax by which SQL from another database is recognized, as patterns with a table of
 * the dialects that lack it. Nothing is parsed: a pattern looks at the characters around an
 * operator or keyword to tell it from similar SQL. Many patterns allow for one space at most, so
 * they rely on text whose gaps have been narrowed before. Some constructs are spread over two
 * entries, because the dialects lack different forms of them.
 */
import type { SpokenDialect } from './findForeign.ts';

/**
 * The patterns have no `g` flag, so `test` keeps no position between two queries. A new one should
 * have none either. Names may occur twice, like COLLATE, and can't serve as keys.
 */
export interface Construct {
  /** The name in messages. */
  readonly name: string;
  /** Matches SQL whose texts are `'0'`, whose quoted names are `"0"`, and which has no comments. */
  readonly pattern: RegExp;
  /**
   * False doesn't promise that the dialect knows the construct, as another entry may cover it.
   * `a::jsonb` is matched by the types of PostgreSQL for the two warehouses, and by `::` for SQL
   * Server.
   */
  readonly lackedBy: Lack;
}

/**
 * Every dialect needs an answer, so a new one in SpokenDialect won't compile until each table
 * below has decided about it.
 */
type Lack = Readonly<Record<SpokenDialect, boolean>>;

const all: Lack = { mssql: true, snowflake: true, redshift: true };
/**
 * One example is LIMIT. `limit 10` at the very end isn't matched, but `(select a from t limit 10)`
 * is. The `\d` in its lookahead keeps the pattern from giving back a digit and matching `limit 1`.
 */
const server: Lack = { mssql: true, snowflake: false, redshift: false };
/**
 * Snowflake has an arrow for lambdas, so `x -> x + 1` must not count against it. Only an arrow
 * before a text, as in `a -> '0'`, or a longer one like `->>` does.
 */
const snowflake: Lack = { mssql: false, snowflake: true, redshift: false };
/**
 * `convert(varchar(8), day, 112)` matches by the second comma outside the inner brackets, while
 * `convert(varchar(8), day)` has only one and passes. For `~*`, looking back leaves out `~~*`,
 * which is how PostgreSQL prints ILIKE.
 */
const redshift: Lack = { mssql: false, snowflake: false, redshift: true };
/**
 * Mostly T-SQL, such as `cross apply`.
 */
const warehouses: Lack = { mssql: false, snowflake: true, redshift: true };
/**
 * NEXTVAL needs the dot: `seq.nextval` matches, but the call `nextval('0')` doesn't.
 */
const allButSnowflake: Lack = { mssql: true, snowflake: false, redshift: true };
/**
 * Redshift comes from PostgreSQL and shares this syntax with it. In the pattern for `E'…'`,
 * looking back keeps `date'0'` from matching by its last letter.
 */
const allButRedshift: Lack = { mssql: true, snowflake: true, redshift: false };

/** Operators, literals and clauses that only some databases have. */
export const constructs: readonly Construct[] = [
  { name: '~', pattern: /!~|~\*|[)'"] ?~|~ ?[ebn]?'/i, lackedBy: allButRedshift },
  { name: '~*', pattern: /(?<!~)~\*/, lackedBy: redshift },
  { name: 'SIMILAR TO', pattern: /\bsimilar to\b/i, lackedBy: allButRedshift },
  { name: 'REGEXP', pattern: /\b(?:regexp|rlike)(?: ?'| \w+ ?\()/i, lackedBy: allButSnowflake },
  { name: '->', pattern: /[-#]>/, lackedBy: allButSnowflake },
  { name: '->>', pattern: /->>|#>|-> ?'/, lackedBy: snowflake },
  // Snowflake's way into a document. SQL Server's JSON_OBJECT has colons, too.
  {
    name: 'paths with a colon',
    // Looking back comes last, since a long query has many words, but few colons.
    pattern: /(?<!:)\b[\w"]+:["a-z](?<!json_object ?\([^()]*)/i,
    lackedBy: allButSnowflake,
  },
  { name: '@>', pattern: /@>|<@ /, lackedBy: all },
  { name: '?', pattern: /\? ?'|\?[|&]/, lackedBy: all },
  { name: '&&', pattern: /&&/, lackedBy: all },
  { name: '<=>', pattern: /<=>/, lackedBy: all },
  { name: 'DIV', pattern: /[\w)"] div [\w("]/i, lackedBy: all },
  { name: 'functions for shapes', pattern: /(?<![\w.])st_\w+ ?\(/i, lackedBy: server },
  { name: 'functions of PostgreSQL', pattern: /(?<![\w.])pg_\w+ ?\(/i, lackedBy: allButRedshift },
  { name: 'XOR', pattern: /[\w)"] xor [\w("]/i, lackedBy: all },
  {
    name: 'types of PostgreSQL',
    pattern: /::(?:reg\w+|jsonb?|uuid|inet|cidr|ts\w+|xml|bytea|\w+\[)/i,
    lackedBy: warehouses,
  },
  { name: 'INTERVAL', pattern: /::interval\b|\binterval ?(?:'|\d|"0"|\()/i, lackedBy: server },
  { name: '::', pattern: /::(?!\w+ ?\()/, lackedBy: server },
  { name: "E'…'", pattern: /(?<!\w)(?:[ebq]|u&)'/i, lackedBy: allButRedshift },
  { name: 'ARRAY[…]', pattern: /\barray ?\[/i, lackedBy: all },
  { name: 'FILTER', pattern: /\bfilter ?\( ?where\b/i, lackedBy: all },
  { name: 'ON OVERFLOW', pattern: /\bon overflow\b/i, lackedBy: all },
  { name: 'STRING_AGG(DISTINCT …)', pattern: /\bstring_agg ?\( ?distinct\b/i, lackedBy: server },
  { name: 'DISTINCT ON', pattern: /\bdistinct on ?\(/i, lackedBy: all },
  { name: 'LATERAL', pattern: /\blateral [\w(]/i, lackedBy: allButSnowflake },
  { name: 'USING', pattern: /\busing ?\(/i, lackedBy: server },
  { name: 'NATURAL JOIN', pattern: /\bnatural (?:\w+ ){0,2}join\b/i, lackedBy: server },
  { name: 'NULLS LAST', pattern: /\bnulls (?:first|last)\b/i, lackedBy: server },
  { name: 'CONNECT BY', pattern: /\bconnect by\b/i, lackedBy: server },
  { name: 'QUALIFY', pattern: /[\w)"] qualify \w+ ?[(=<>]/i, lackedBy: server },
  { name: '(+)', pattern: /\( ?\+ ?\)/, lackedBy: server },
  { name: 'LIMIT', pattern: /\blimit \d+(?!\d| *$)/i, lackedBy: server },
  { name: 'DUAL', pattern: /\bfrom dual\b/i, lackedBy: allButSnowflake },
  {
    name: 'conditions as values',
    pattern: /\bnull\) ?(?:<>|!=|=|\+)|(?:<>|!=|=|\+|\bthen|\belse) ?\([\w." ]+ is (?:not )?null\)/i,
    lackedBy: server,
  },
  {
    name: 'PIVOT by names',
    pattern: /\bpivot ?\([^()]*\([^()]*\)[^()]*\bin ?\( ?["[]/i,
    lackedBy: warehouses,
  },
  { name: 'IS TRUE', pattern: /\bis (?:not )?[01]\b/i, lackedBy: server },
  {
    name: 'functions of extensions',
    pattern: /\b(?:gen_random_\w+|uuid_generate_v\w+|gen_salt|unaccent|word_similarity) ?\(/i,
    lackedBy: all,
  },
  { name: 'AT TIME ZONE', pattern: /\bat time zone\b/i, lackedBy: snowflake },
  { name: 'NEXT VALUE FOR', pattern: /\bnext value for\b/i, lackedBy: warehouses },
  { name: 'NEXTVAL', pattern: /\.(?:next|curr)val\b/i, lackedBy: allButSnowflake },
  { name: 'infinity', pattern: /^-?infinity\b/i, lackedBy: all },
  // Constructs for XML, trees and maps.
  {
    name: 'methods of values',
    pattern:
      /\.(?:(?:value|query|exist) ?\( ?'|(?:nodes|getlevel|getancestor|isdescendantof|st(?:astext|area|distance)) ?\()/i,
    lackedBy: warehouses,
  },
  {
    name: 'CONVERT with a format',
    pattern: /\bconvert ?\( ?\w+ ?(?:\([^()]*\))? ?,(?:[^(),]|\([^()]*\))*,/i,
    lackedBy: redshift,
  },
  { name: 'APPLY', pattern: /\b(?:cross|outer) apply\b/i, lackedBy: warehouses },
  { name: 'FOR XML', pattern: /\bfor (?:xml|json) (?:path|auto|raw)\b/i, lackedBy: warehouses },
  { name: 'COLLATE', pattern: /\bcollate (?:\w+\.)?(?:"|utf8|latin1_(?:swedish|bin))/i, lackedBy: server },
  { name: 'COLLATE', pattern: /\bcollate [\w"]/i, lackedBy: warehouses },
];
