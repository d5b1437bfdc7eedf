import type { Wordings } from '../translate.ts';

// Names stand in small letters, and each stands for itself in any letter case. None of them means anything to the
// database that a table is for, or it would change what a person has written for that one.

/** Neither what belongs to something else, nor a variable, nor ODBC's `{fn NOW()}`. */
const start = String.raw`(?<![\w.:$#@]|\{fn )`;

/** Functions that are called without a value, or only with a number of digits. */
const called = (names: string): RegExp =>
  new RegExp(String.raw`${start}(?:${names.replaceAll(' ', '|')})\(\d?\)`, 'gi');

/** Functions of any schema: extensions bring them. */
const calledAnywhere = (names: string): RegExp =>
  new RegExp(String.raw`${start}(?:\w+\.)?(?:${names.replaceAll(' ', '|')})\(\)`, 'gi');

/** Functions with values. */
const opening = (names: string): RegExp => new RegExp(String.raw`${start}(?:${names.replaceAll(' ', '|')})\(`, 'gi');

/** Those that need no brackets. */
const bare = (names: string): RegExp =>
  new RegExp(String.raw`(?<!\bas\s{1,9})${start}(?:${names.replaceAll(' ', '|')})\b(?!\s*[(.])`, 'gi');

/** Names that other databases take without quotes. `START WITH` is none. */
const reserved = (names: string, before = ''): RegExp =>
  new RegExp(String.raw`(?<![\w@#$:"])${before}(?:${names.replaceAll(' ', '|')})\b(?!\s+with\b| ?['"(])`, 'gi');

/** The columns among these could be meant by a word that is a function elsewhere. */
export const isFunctionElsewhere = (name: string): boolean =>
  /^(?:sysdate|systimestamp|localtime(?:stamp)?)$/i.test(name);

const now = 'now transaction_timestamp statement_timestamp clock_timestamp';
const standardNow = 'current_timestamp localtimestamp';
const serverNow = 'sysdatetime sysdatetimeoffset';
const utcNow = 'getutcdate sysutcdatetime utc_timestamp';
const extensionUuid = 'gen_random_uuid uuid_generate_v4 uuid_generate_v1';
const uuid = 'uuidv4 uuidv7 uuid sys_guid';
const serverUuid = 'newid newsequentialid';
const serverUser = 'suser_sname suser_name user_name';

/** What PostgreSQL, Oracle and Db2 print that none of these databases knows. */
const common: Wordings = [
  // So pg_dump writes those of extensions: each `=` and `~~` of a citext.
  [/\boperator\((?:\w+|"\d+")\.([^\w\s()]+)\)/gi, '$1'],
  [/(?<=(?<![\w.])current) (?=(?:date|time|timestamp|user)\b)/gi, '_'],
  [/::[a-z][\w ]*\[\]/gi, ''],
  [/\(\((array\[[^\][]*\])\)\)/gi, '($1)'],
  [/= any \(array\[([^\][]*)\]\)/gi, 'IN ($1)'],
  [/<> all \(array\[([^\][]*)\]\)/gi, 'NOT IN ($1)'],
  [/\bwith read only$/i, ''],
];

/** What Redshift, which came from PostgreSQL, prints as well. */
const postgres: Wordings = [
  ...common,
  [/\('now'(?:::text)?\)::date\b/gi, 'CURRENT_DATE'],
  [/\('now'(?:::text)?\)::timestamp(?: with(?:out)? time zone)?/gi, 'CURRENT_TIMESTAMP'],
  [/ !~~ /g, ' NOT LIKE '],
  [/ ~~ /g, ' LIKE '],
  [/ !~~\* /g, ' NOT ILIKE '],
  [/ ~~\* /g, ' ILIKE '],
];

/** A type may have functions of its own: `geography::Point(…)`, `geography::Null`. An interval would be a text that no column takes. */
const cast =
  String.raw`::(?!(?:interval|null)\b)(?:"\d+"|\w+)(?:\.(?:"\d+"|\w+))?(?: varying| precision| with(?:out)? time zone)?` +
  String.raw`(?:\(\d+(?:, ?\d+)?\))?(?![\w.]|\s*\()`;

/** Both cut something off, which the other casts of PostgreSQL don't. */
const castTo = (type: string): RegExp =>
  new RegExp(
    String.raw`(?:(?<![\w"])\(([\w".]+(?:\([\w".]*\))?)\)|(?<![\w".])([\w".]+))::${type}(?: with(?:out)? time zone)?(?![\w.(])`,
    'gi',
  );

const name = String.raw`(?!(?:not|null)\b)[a-z_"][\w".]*`;
const endOfCondition = String.raw`(?![\w".])(?=\s*(?:\)|$|(?:and|or|then|group|order)\b))`;

/** Columns that are true or false are no conditions here. */
const truths: Wordings = [
  [new RegExp(String.raw`\bnot (${name})${endOfCondition}`, 'gi'), '$1 = 0'],
  [
    new RegExp(
      String.raw`(?<=(?:^|\b(?:where|on|case\s+when) )\({0,3})(${name})(?= (?:and|or)\b)|` +
        String.raw`(?<=\b(?:where|on|case\s+when|or) )(${name})${endOfCondition}`,
      'gi',
    ),
    '$1$2 = 1',
  ],
  // The AND of a BETWEEN stands before a value. PostgreSQL prints none.
  [new RegExp(String.raw`(?<=\band )(${name})${endOfCondition}`, 'gi'), '$1 = 1', /\bbetween\b/i],
];

export const mssqlWordings: Wordings = [
  ...postgres,
  [/(?<![\w.])timezone\(('\d+')(?:::text)?, ?now\(\)\)/gi, 'now() AT TIME ZONE $1'],
  // Its own CURRENT_TIMESTAMP has no zone to be taken to another one.
  [/(?<![\w.])(?:now\(\)(?= at time zone)|current_timestamp(?= at time zone '\d+'::text))/gi, 'SYSDATETIMEOFFSET()'],
  [castTo('date'), 'CONVERT(DATE, $1$2)'],
  [castTo('time'), 'CONVERT(TIME, $1$2)'],
  // Of whole numbers, only the whole part of a quotient would be left.
  [/::(?:numeric|double precision|real)(?= \/)/gi, ' * 1.0'],
  [new RegExp(String.raw`(?<![\w"])\(([\w".]+)\)${cast}`, 'gi'), '$1'],
  [new RegExp(cast, 'gi'), ''],
  [/(?<![\w.])trunc\(sysdate\)/gi, 'CONVERT(DATE, GETDATE())'],
  [called(`${now} ${standardNow}`), 'CURRENT_TIMESTAMP'],
  [bare('localtimestamp sysdate systimestamp'), 'CURRENT_TIMESTAMP'],
  [called('utc_timestamp'), 'GETUTCDATE()'],
  [called('curdate current_date'), 'CONVERT(DATE, GETDATE())'],
  [bare('current_date'), 'CONVERT(DATE, GETDATE())'],
  [/CONVERT\(DATE, GETDATE\(\)\) ?\+? ?(-?) ?(\d+)\b/g, 'DATEADD(DAY, $1$2, CONVERT(DATE, GETDATE()))'],
  [called('curtime current_time localtime'), 'CONVERT(TIME, GETDATE())'],
  [bare('current_time localtime'), 'CONVERT(TIME, GETDATE())'],
  [calledAnywhere(extensionUuid), 'NEWID()'],
  [called(`${uuid} uuid_string`), 'NEWID()'],
  [opening('length char_length character_length'), 'LEN('],
  [opening('ifnull nvl'), 'ISNULL('],
  [opening('substr'), 'SUBSTRING('],
  [opening('ucase'), 'UPPER('],
  [opening('lcase'), 'LOWER('],
  [/(?<![\w.])json_valid\(([\w".]+)\)/gi, 'ISJSON($1) = 1'],
  [/(?<![\w".])([\w".]+) is json\b/gi, 'ISJSON($1) = 1'],
  [/(?<![\w.])extract\((year|quarter|month|day|hour|minute|second) from /gi, 'DATEPART($1, '],
  [/(?<=(?:=|<>) ?)true\b/gi, '1'],
  [/(?<=(?:=|<>) ?)false\b/gi, '0'],
  [/\|\|/g, '+'],
  // Its texts are compared without case, unless a database was made otherwise.
  [/\bilike\b/gi, 'LIKE'],
  ...truths,
  [reserved('database disk file function key load open plan procedure public rule save transaction'), '[$&]'],
];

/** Pairs of brackets inside each other. */
const balanced = [1, 2, 3, 4, 5].reduce((inside) => String.raw`[^()]*(?:\(${inside}\)[^()]*)*`, '[^()]*');

/**
 * Without its sizes, NUMERIC has whole numbers here. PostgreSQL prints a pair of brackets of its own before each cast:
 * `(a)::numeric`, `((a + b))::numeric`.
 */
const numeric = String.raw`(?<![\w"])\(([\w".]+(?:\(${balanced}\))?|\(${balanced}\))\)::numeric(?![\w(]|\)::numeric\()`;
const castByHand = /(?<=\w)(?<!\bnull)::/i;

const warehouse: Wordings = [
  [new RegExp(String.raw`${numeric}(?= \/)`, 'gi'), '$1 * 1.0', castByHand],
  [new RegExp(numeric, 'gi'), '$1', castByHand],
  // Types of a schema, as PostgreSQL's enumerations are.
  [/::(?:\w+|"\d+")\.(?:\w+|"\d+")(?![\w.(])/gi, ''],
  [
    /(?<![\w.])(?:timezone\(('\d+')(?:::text)?, ?now\(\)\)|now\(\) at time zone ('\d+')(?:::text)?)/gi,
    'CONVERT_TIMEZONE($1$2, now())',
  ],
];

export const snowflakeWordings: Wordings = [
  ...postgres,
  ...warehouse,
  [/::bpchar\b/gi, ''],
  [/::time without time zone\b/gi, '::time'],
  [/::character varying\b/gi, '::varchar'],
  [/('\d+')::interval\b/gi, 'INTERVAL $1'],
  [/^\(user\)$/i, 'CURRENT_USER'],
  [/(?<![\w.])trunc\(sysdate\)/gi, 'CURRENT_DATE'],
  [called(`${now} ${serverNow}`), 'CURRENT_TIMESTAMP'],
  [bare('sysdate systimestamp'), 'CURRENT_TIMESTAMP'],
  [called(utcNow), 'SYSDATE()'],
  [called('curdate'), 'CURRENT_DATE'],
  [calledAnywhere(extensionUuid), 'UUID_STRING()'],
  [called(`${uuid} ${serverUuid}`), 'UUID_STRING()'],
  [called(serverUser), 'CURRENT_USER'],
  [opening('isnull'), 'NVL('],
  [/\bN(?='\d+')/g, ''],
  [reserved('increment start trigger'), '"$&"'],
];

const newUuid = new RegExp(
  `^(?:${calledAnywhere(extensionUuid).source}|${called(`${uuid} ${serverUuid} uuid_string`).source})$`,
  'i',
);

/** Redshift has nothing like it, and would refuse the table. */
export const isNewUuid = (value: unknown): boolean => typeof value === 'string' && newUuid.test(value.trim());

export const redshiftWordings: Wordings = [
  ...common,
  ...warehouse,
  [called(`${now} ${standardNow} ${serverNow} ${utcNow}`), 'GETDATE()'],
  [bare('localtimestamp systimestamp'), 'SYSDATE'],
  [called('curdate'), 'CURRENT_DATE'],
  [called(serverUser), 'CURRENT_USER'],
  [opening('isnull ifnull'), 'NVL('],
  [/\bN(?='\d+')/g, ''],
  // Behind AS and behind a table it takes them as well.
  [
    reserved('delta language open percent permissions raw snapshot system tag', String.raw`(?<!\.|\bas\s{1,9})`),
    '"$&"',
  ],
];
