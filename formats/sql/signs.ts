/** Patterns that only appear in the scripts of some databases. Each dialect lists its own (`dialects.ts`). */

/** Signs in comments: the headers of programs that write dumps, and comments that only one database executes. */
const commentSigns = {
  mysqlDump: /^-- (?:MySQL|MariaDB) dump /m,
  mysqlComment: /^\/\*!\d{5} /m,
  phpMyAdmin: /^-- phpMyAdmin SQL Dump/m,
  mariadbComment: /^\/\*M!|^-- Server version.*MariaDB/m,
  postgresDump: /^-- (?:PostgreSQL|YSQL) database dump/m,
  ysqlDump: /^-- YSQL database dump/m,
  objectHeader: /^\/\*{6} Object: /m,
  oracleHeader: /^-- {2}DDL for (?:Table|Index|Sequence) /m,
  db2Header: /^--#SET TERMINATOR|^-- This CLP file was created using DB2LOOK/im,
};

/** Finds types whose names columns may have as well: behind the name of a column, such a word is its type. */
const asType = (words: string): RegExp =>
  new RegExp(
    String.raw`(?:^|[(,]|\badd|\bcolumn)\s*(?!(?:${notColumns})\s)[\w"\x60\[\]$#]+[ \t]+(?:${words})(?=[\s(,;)]|$)`,
    'im',
  );
const notColumns =
  'add|alter|and|as|by|column|constraint|distinct|drop|in|index|key|on|or|rename|returns?|select|set|where|with';

/** Signs in the code. */
const codeSigns = {
  backquotes: /`/,
  autoIncrement: /\bauto_increment\b/i,
  engine: /\bengine ?= ?\w/i,
  delimiter: /^\s*delimiter \S/im,
  mysqlTypes: /\b(?:tinytext|mediumtext|longtext|mediumblob|longblob|mediumint)\b|\bint(?:\(\d+\))? unsigned\b/i,
  keyInTable: /^\s*(?:unique )?key \S+ \(/im,
  defaultCharset: /\bdefault charset\b|\bforeign_key_checks\b/i,

  characterVarying: /\bcharacter varying\b|\bint[248]\b/i,
  doubleColon: /::/,
  ownerTo: /\bowner to\b/i,
  serial: /\b(?:small|big)?serial\b|\bnextval\(/i,
  postgresTypes: /\b(?:bytea|jsonb|timestamptz|tsvector|regclass)\b/i,
  withTimeZone: /\bwith(?:out)? time zone\b/i,
  postgresStatements: /\balter table only\b|\bcreate extension\b|\bcreate domain\b|\bcreate type \S+ as enum\b/i,
  rowType: /\bcreate type \S+ as \(/i,
  tableOfType: /\bcreate table (?:if not exists )?\S+ of \w/i,
  postgresFunctions: /\bgen_random_uuid\(|\buuid_generate_v\d|\brow level security\b/i,
  alterTableIfExists: /\balter table if exists\b/i,
  plpgsql: /\bplpgsql\b|\bpg_catalog\b/i,
  partitionOf: /\binherits ?\(|\bpartition of\b|\battach partition\b/i,
  splitIntoTablets: /\bsplit into \d+ tablets\b/i,

  distkey: /\b(?:distkey|diststyle)\b/i,
  sortkey: /\bsortkey\b/i,
  encode: /\bencode (?:az64|bytedict|delta|lzo|raw|runlength|text255|zstd)\b/i,

  go: /^\s*go\s*$/im,
  bracketNames: /(?:^|[\s.(,])\[[a-z_][\w ]*\]/im,
  clustered: /\bnonclustered\b|\bclustered\b(?! by)/i,
  mssqlTypes: /\b(?:uniqueidentifier|datetime2|smalldatetime|datetimeoffset|nvarchar|hierarchyid)\b/i,
  identity: /\bidentity ?\(\d/i,
  getdate: /\bgetdate\(\)/i,
  varcharMax: /\bn?varchar ?\(max\)/i,
  mssqlStatements: /\bwith (?:no)?check add\b|\bset quoted_identifier\b|\bsp_addextendedproperty\b/i,

  varchar2: /\bn?varchar2\b/i,
  number: asType('number'),
  remark: /^\s*(?:rem|prompt)\b/im,
  slash: /^\/\s*$/m,
  oracleWords: /\b(?:sysdate|systimestamp|pctfree|nologging)\b/i,

  sizedBlob: /\b(?:clob|blob) ?\(/i,
  db2Words: /\b(?:ccsid|for bit data|data capture|decfloat|dbclob|vargraphic|organize by)\b/i,
  db2Defaults: /\bcurrent timestamp\b|\bnot null with default\b|\bin "?userspace1\b/i,
  atSign: /@\s*$/m,

  snowflakeTypes: asType('variant|timestamp_(?:ntz|ltz|tz)'),
  snowflakeObjects: /\bcreate (?:or replace )?(?:\w+ )?(?:stage|file format|warehouse|dynamic table|tag)\b/i,
  replacedTable: /\bcreate (?:or replace (?:\w+ )?|transient )table\b/i,
  snowflakeWords: /\b(?:autoincrement|copy grants|cluster by|target_lag)\b/i,

  multisetTable: /\b(?:multiset|volatile) table\b|\bcreate set table\b/i,
  primaryIndex: /\bprimary index\b/i,
  teradataWords: /\bcollect stat(?:istics|s)?\b|\bno fallback\b|\b(?:not )?casespecific\b|\bbyteint\b/i,

  rowFormat: /\brow format (?:serde|delimited)\b|\bstored as \w/i,
  tableProperties: /\btblproperties\b|\bserdeproperties\b/i,
  partitionedBy: /\bpartitioned by\b|\bclustered by\b|\bskewed by\b/i,
  angleTypes: /\b(?:array|map|struct|uniontype) ?</i,
  string: asType('string'),

  // Signs of all dialects but a few. A column may have the name "timestamp" in any.
  commentOn: /^\s*comment on (?:table|column) /im,
  timestamp: asType('timestamp'),
  boolean: /\bbool(?:ean)?\b/i,
  createSchema: /^\s*create schema (?!authorization\b)/im,
};

export type Sign = keyof typeof commentSigns | keyof typeof codeSigns;

/** The signs that a script has. */
export const findSigns = (script: string): ReadonlySet<Sign> => {
  const start = script.slice(0, 1_000_000);
  const code = withoutTexts(start);
  const find = <Name extends string>(signs: Readonly<Record<Name, RegExp>>, text: string) =>
    (Object.keys(signs) as Name[]).filter((name) => signs[name].test(text));
  return new Set<Sign>([...find(commentSigns, start), ...find(codeSigns, code)]);
};

/** Texts and comments don't count as signs. Behind the last end of a comment, none is looked for. */
const withoutTexts = (script: string): string => {
  const end = script.lastIndexOf('*/') + 2;
  const commented = end < 2 ? '' : script.slice(0, end);
  return (
    commented.replaceAll(/'[^'\n]*'|--.*|\/\*[^]*?\*\//g, "''") +
    script.slice(commented.length).replaceAll(/'[^'\n]*'|--.*/g, "''")
  );
};
