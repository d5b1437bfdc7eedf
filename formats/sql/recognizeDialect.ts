/**
 * The key of the dialect that has the most signs in a script.
 * @param assumed is returned unless another dialect has this many signs more
 */
export const recognizeDialect = (script: string, assumed: string, lead = 1): string => {
  const counts = countSigns(script, assumed);
  const [best = assumed, count = 0] = [...counts].reduce((most, each) => (each[1] > most[1] ? each : most));
  return count >= (counts.get(assumed) ?? 0) + lead ? best : assumed;
};

/** The number of signs for each dialect in a script. */
export const countSigns = (script: string, assumed?: string): ReadonlyMap<string, number> => {
  const start = script.slice(0, 1_000_000);
  const code = withoutTexts(start);
  const counts = new Map(assumed === undefined ? [] : [[assumed, 0]]);
  const found = [...headers.filter(([, header]) => header.test(start)), ...signs.filter(([, word]) => word.test(code))];
  for (const dialect of found.flatMap(([dialects]) => dialects.split(' '))) {
    counts.set(dialect, (counts.get(dialect) ?? 0) + 1);
  }
  return counts;
};

/** Texts and comments don't count as signs. */
export const withoutTexts = (script: string): string => script.replaceAll(/'[^'\n]*'|--.*|\/\*[^]*?\*\//g, "''");

/**
 * Dialects, and patterns that only appear in their scripts. If several have the same number of signs, the first one
 * wins.
 */
type Signs = readonly (readonly [string, RegExp])[];

/** Signs in comments: the headers of programs that write dumps, and comments that only one database executes. */
const headers: Signs = [
  ['mysql mariadb', /^-- (?:MySQL|MariaDB) dump /m],
  ['mysql mariadb', /^\/\*!\d{5} /m],
  ['mysql mariadb', /^-- phpMyAdmin SQL Dump/m],
  ['mariadb', /^\/\*M!|^-- Server version.*MariaDB/m],
  ['postgres yugabytedb-ysql', /^-- (?:PostgreSQL|YSQL) database dump/m],
  ['yugabytedb-ysql', /^-- YSQL database dump/m],
  ['mssql', /^\/\*{6} Object: /m],
  ['oracle', /^-- {2}DDL for (?:Table|Index|Sequence) /m],
  ['db2', /^--#SET TERMINATOR|^-- This CLP file was created using DB2LOOK/im],
];

/** Finds types whose names columns may have as well: behind the name of a column, such a word is its type. */
const asType = (words: string): RegExp =>
  new RegExp(
    String.raw`(?:^|[(,]|\badd|\bcolumn)\s*(?!(?:${notColumns})\s)[\w"\x60\[\]$#]+[ \t]+(?:${words})(?=[\s(,;)]|$)`,
    'im',
  );
const notColumns =
  'add|alter|and|as|by|column|constraint|distinct|drop|in|index|key|on|or|rename|returns?|select|set|where|with';

const signs: Signs = [
  ['mysql mariadb hive', /`/],
  ['mysql mariadb', /\bauto_increment\b/i],
  ['mysql mariadb', /\bengine ?= ?\w/i],
  ['mysql mariadb', /^\s*delimiter \S/im],
  ['mysql mariadb', /\b(?:tinytext|mediumtext|longtext|mediumblob|longblob|mediumint)\b|\bint(?:\(\d+\))? unsigned\b/i],
  ['mysql mariadb', /^\s*(?:unique )?key \S+ \(/im],
  ['mysql mariadb', /\bdefault charset\b|\bforeign_key_checks\b/i],

  ['postgres redshift yugabytedb-ysql', /\bcharacter varying\b|\bint[248]\b/i],
  ['postgres redshift yugabytedb-ysql snowflake', /::/],
  ['postgres redshift yugabytedb-ysql', /\bowner to\b/i],
  ['postgres yugabytedb-ysql', /\b(?:small|big)?serial\b|\bnextval\(/i],
  ['postgres yugabytedb-ysql', /\b(?:bytea|jsonb|timestamptz|tsvector|regclass)\b/i],
  ['postgres yugabytedb-ysql', /\bwith(?:out)? time zone\b/i],
  [
    'postgres yugabytedb-ysql',
    /\balter table only\b|\bcreate extension\b|\bcreate domain\b|\bcreate type \S+ as enum\b/i,
  ],
  ['postgres yugabytedb-ysql db2', /\bcreate type \S+ as \(/i],
  ['postgres yugabytedb-ysql oracle db2', /\bcreate table (?:if not exists )?\S+ of \w/i],
  ['postgres yugabytedb-ysql', /\bgen_random_uuid\(|\buuid_generate_v\d|\brow level security\b/i],
  ['postgres yugabytedb-ysql snowflake mariadb', /\balter table if exists\b/i],
  ['postgres yugabytedb-ysql', /\bplpgsql\b|\bpg_catalog\b/i],
  ['postgres yugabytedb-ysql', /\binherits ?\(|\bpartition of\b|\battach partition\b/i],
  ['yugabytedb-ysql', /\bsplit into \d+ tablets\b/i],

  ['redshift', /\b(?:distkey|diststyle)\b/i],
  ['redshift', /\bsortkey\b/i],
  ['redshift', /\bencode (?:az64|bytedict|delta|lzo|raw|runlength|text255|zstd)\b/i],

  ['mssql', /^\s*go\s*$/im],
  ['mssql', /(?:^|[\s.(,])\[[a-z_][\w ]*\]/im],
  ['mssql', /\bnonclustered\b|\bclustered\b(?! by)/i],
  ['mssql', /\b(?:uniqueidentifier|datetime2|smalldatetime|datetimeoffset|nvarchar|hierarchyid)\b/i],
  ['mssql redshift snowflake', /\bidentity ?\(\d/i],
  ['mssql redshift', /\bgetdate\(\)/i],
  ['mssql redshift', /\bn?varchar ?\(max\)/i],
  ['mssql', /\bwith (?:no)?check add\b|\bset quoted_identifier\b|\bsp_addextendedproperty\b/i],

  ['oracle', /\bn?varchar2\b/i],
  ['oracle snowflake', asType('number')],
  ['oracle', /^\s*(?:rem|prompt)\b/im],
  ['oracle', /^\/\s*$/m],
  ['oracle', /\b(?:sysdate|systimestamp|pctfree|nologging)\b/i],

  ['db2 oracle teradata', /\b(?:clob|blob) ?\(/i],
  ['db2', /\b(?:ccsid|for bit data|data capture|decfloat|dbclob|vargraphic|organize by)\b/i],
  ['db2', /\bcurrent timestamp\b|\bnot null with default\b|\bin "?userspace1\b/i],
  ['db2', /@\s*$/m],

  ['snowflake', asType('variant|timestamp_(?:ntz|ltz|tz)')],
  ['snowflake', /\bcreate (?:or replace )?(?:\w+ )?(?:stage|file format|warehouse|dynamic table|tag)\b/i],
  ['snowflake', /\bcreate (?:or replace (?:\w+ )?|transient )table\b/i],
  ['snowflake', /\b(?:autoincrement|copy grants|cluster by|target_lag)\b/i],

  ['teradata', /\b(?:multiset|volatile) table\b|\bcreate set table\b/i],
  ['teradata', /\bprimary index\b/i],
  ['teradata', /\bcollect stat(?:istics|s)?\b|\bno fallback\b|\b(?:not )?casespecific\b|\bbyteint\b/i],

  ['hive', /\brow format (?:serde|delimited)\b|\bstored as \w/i],
  ['hive', /\btblproperties\b|\bserdeproperties\b/i],
  ['hive', /\bpartitioned by\b|\bclustered by\b|\bskewed by\b/i],
  ['hive', /\b(?:array|map|struct|uniontype) ?</i],
  ['hive snowflake', asType('string')],

  // Signs of all dialects but a few. A column may have the name "timestamp" in any.
  ['postgres yugabytedb-ysql redshift snowflake db2 oracle teradata', /^\s*comment on (?:table|column) /im],
  ['postgres yugabytedb-ysql redshift snowflake db2 oracle teradata hive mysql mariadb', asType('timestamp')],
  ['postgres yugabytedb-ysql redshift snowflake db2 hive mysql mariadb', /\bbool(?:ean)?\b/i],
  ['postgres yugabytedb-ysql redshift snowflake db2 mssql mysql mariadb', /^\s*create schema (?!authorization\b)/im],
];
