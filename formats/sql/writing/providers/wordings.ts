import { type Sample, toWordings, type Wording } from '../samples.ts';

// Nothing on the left means anything to the database that a table is for, or it would change what a person has written
// for that one.

const listWords = (names: string): readonly string[] => names.split(' ');

/** Each of the names, with what stands behind it. */
const each = (names: string, rest: string, to: string): readonly Sample[] =>
  listWords(names).map((name) => [name + rest, to]);

/** Names that other databases take without quotes. `START WITH` is none. */
const reserved = (names: string, to: string, before = ''): Wording => [
  new RegExp(String.raw`(?<![\w@#$:"])${before}(?:${names.replaceAll(' ', '|')})\b(?!\s+with\b| ?['"(])`, 'gi'),
  to,
];

/** The columns among these could be meant by a word that is a function elsewhere. */
export const isFunctionElsewhere = (name: string): boolean =>
  /^(?:sysdate|systimestamp|localtime(?:stamp)?)$/i.test(name);

const now = 'now transaction_timestamp statement_timestamp clock_timestamp';
const serverNow = 'sysdatetime sysdatetimeoffset';
const utcNow = 'getutcdate sysutcdatetime utc_timestamp';
const serverUser = 'suser_sname suser_name user_name';
const uuid = 'uuidv4 uuidv7 uuid sys_guid';
const serverUuid = 'newid newsequentialid';
/** Of any schema. */
const extensionUuid = 'gen_random_uuid uuid_generate_v4 uuid_generate_v1';

const newUuid = (to: string, names: string): readonly Sample[] => [
  ...each(`${uuid} ${names}`, '()', to),
  ...listWords(extensionUuid).flatMap((name): readonly Sample[] => [
    [`$name.${name}()`, to],
    [`${name}()`, to],
  ]),
];

/** What PostgreSQL, Oracle and Db2 print that none of these databases knows. */
const common: readonly Sample[] = [
  // So pg_dump writes those of extensions: each `=` and `~~` of a citext.
  ['OPERATOR($schema.$sign)', '$sign'],
  ['CURRENT DATE', 'CURRENT_DATE'],
  ['CURRENT TIME', 'CURRENT_TIME'],
  ['CURRENT TIMESTAMP', 'CURRENT_TIMESTAMP'],
  ['CURRENT USER', 'CURRENT_USER'],
  ['::$type[]', ''],
  ['((ARRAY[$items]))', '(ARRAY[$items])'],
  ['= ANY (ARRAY[$items])', 'IN ($items)'],
  ['<> ALL (ARRAY[$items])', 'NOT IN ($items)'],
  ['WITH READ ONLY', ''],
];

/** What Redshift, which came from PostgreSQL, prints as well. */
const postgres: readonly Sample[] = [
  ...common,
  ["('now'::text)::date", 'CURRENT_DATE'],
  ["('now'::text)::$type", 'CURRENT_TIMESTAMP'],
  ['!~~*', 'NOT ILIKE'],
  ['~~*', 'ILIKE'],
  ['!~~', 'NOT LIKE'],
  ['~~', 'LIKE'],
];

/** PostgreSQL prints a pair of brackets before it, and persons write none. */
const cast = (type: string, to: string): readonly Sample[] => [
  [`($value)::${type}`, to],
  [`$value::${type}`, to],
];

/** Columns that are true or false are no conditions here. */
const truths: readonly Sample[] = [
  ['NOT $path$end', '$path = 0'],
  ['$start$path$joined', '$path = 1'],
  ['WHERE $path$end', 'WHERE $path = 1'],
  ['ON $path$end', 'ON $path = 1'],
  ['CASE WHEN $path$end', 'CASE WHEN $path = 1'],
  ['OR $path$end', 'OR $path = 1'],
  // That of a BETWEEN stands before a value. PostgreSQL prints none.
  ['AND $path$end', 'AND $path = 1', 'BETWEEN'],
];

export const mssqlWordings = [
  ...toWordings([
    ...postgres,
    ['timezone($text::text, now())', 'now() AT TIME ZONE $text'],
    ['timezone($text, now())', 'now() AT TIME ZONE $text'],
    // Its own CURRENT_TIMESTAMP has no zone to be taken to another one.
    ['now() AT TIME ZONE', 'SYSDATETIMEOFFSET() AT TIME ZONE'],
    ['CURRENT_TIMESTAMP AT TIME ZONE $text::text', 'SYSDATETIMEOFFSET() AT TIME ZONE $text'],
    // Of whole numbers, only the whole part of a quotient would be left.
    ...['numeric', 'numeric($sizes)', 'double precision', 'real'].flatMap((type) =>
      cast(`${type} /`, '$value * 1.0 /'),
    ),
    // These cut something off, which the other casts don't.
    ...cast('date', 'CONVERT(DATE, $value)'),
    ...cast('time without time zone', 'CONVERT(TIME, $value)'),
    ...cast('time', 'CONVERT(TIME, $value)'),
    ['($value)::$type', '$value'],
    ['($number)::$type', '$number'],
    ['::$type', ''],
    ...each(`${now} current_timestamp localtimestamp`, '()', 'CURRENT_TIMESTAMP'),
    ...each('localtimestamp sysdate systimestamp', '', 'CURRENT_TIMESTAMP'),
    ['utc_timestamp()', 'GETUTCDATE()'],
    ['trunc(CURRENT_TIMESTAMP)', 'CURRENT_DATE'],
    ...each('curdate current_date', '()', 'CURRENT_DATE'),
    ['$value + INTERVAL $number $name', 'DATEADD($name, $number, $value)'],
    ['$value - INTERVAL $number $name', 'DATEADD($name, -$number, $value)'],
    ['CURRENT_DATE + $number', 'DATEADD(DAY, $number, CURRENT_DATE)'],
    ['CURRENT_DATE - $number', 'DATEADD(DAY, -$number, CURRENT_DATE)'],
    ['CURRENT_DATE', 'CONVERT(DATE, GETDATE())'],
    ...each('curtime current_time localtime', '()', 'CONVERT(TIME, GETDATE())'),
    ...each('current_time localtime', '', 'CONVERT(TIME, GETDATE())'),
    ...newUuid('NEWID()', 'uuid_string'),
    ...each('length char_length character_length', '(', 'LEN('),
    ...each('ifnull nvl', '(', 'ISNULL('),
    ['substr(', 'SUBSTRING('],
    ['ucase(', 'UPPER('],
    ['lcase(', 'LOWER('],
    ['if($path,', 'IIF($path = 1,'],
    ['if(', 'IIF('],
    ['json_unquote(json_extract($path,$text))', 'JSON_VALUE($path,$text)'],
    ['json_valid($value)', 'ISJSON($value) = 1'],
    ['$value IS JSON', 'ISJSON($value) = 1'],
    ...listWords('year quarter month day hour minute second').map((unit): Sample => [
      `EXTRACT(${unit} FROM `,
      `DATEPART(${unit}, `,
    ]),
    // A query may call a column so, and have another name for it behind.
    ['DATE $text', '$text', 'SELECT'],
    ['TIMESTAMP $text', '$text', 'SELECT'],
    ['IS true', '= 1'],
    ['IS false', '= 0'],
    ['= true', '= 1'],
    ['= false', '= 0'],
    ['<> true', '<> 1'],
    ['<> false', '<> 0'],
    ['||', '+'],
    // Its texts are compared without case, unless a database was made otherwise.
    ['ILIKE', 'LIKE'],
    ...truths,
  ]),
  reserved('database disk file function key load open plan procedure public rule save transaction', '[$&]'),
];

const castByHand = '$path::';

const warehouse: readonly Sample[] = [
  // Without its sizes, NUMERIC has whole numbers here.
  ['($value)::numeric /', '$value * 1.0 /', castByHand],
  ['($value)::numeric', '$value', castByHand],
  // Types of a schema, as PostgreSQL's enumerations are.
  ['::$schema.$name', ''],
  ['timezone($text::text, now())', 'CONVERT_TIMEZONE($text, now())'],
  ['timezone($text, now())', 'CONVERT_TIMEZONE($text, now())'],
  ['now() AT TIME ZONE $text::text', 'CONVERT_TIMEZONE($text, now())'],
  ['now() AT TIME ZONE $text', 'CONVERT_TIMEZONE($text, now())'],
  ['INTERVAL $number $name', "INTERVAL '$number $name'"],
  ['N$text', '$text'],
];

export const snowflakeWordings = [
  ...toWordings([
    ...postgres,
    ...warehouse,
    ['::bpchar', ''],
    ['::time without time zone', '::time'],
    ['::character varying(', '::varchar('],
    ['::character varying', '::varchar'],
    ['$text::interval', 'INTERVAL $text'],
    ['(USER)', 'CURRENT_USER'],
    ['trunc(sysdate)', 'CURRENT_DATE'],
    ...each(`${now} ${serverNow}`, '()', 'CURRENT_TIMESTAMP'),
    ...each('sysdate systimestamp', '', 'CURRENT_TIMESTAMP'),
    ...each(utcNow, '()', 'SYSDATE()'),
    ['curdate()', 'CURRENT_DATE'],
    ...newUuid('UUID_STRING()', serverUuid),
    ...each(serverUser, '()', 'CURRENT_USER'),
    ['isnull(', 'NVL('],
    ['if(', 'IFF('],
  ]),
  reserved('increment start trigger', '"$&"'),
];

/** Redshift has nothing like it, and would refuse the table. */
export const isNewUuid = (value: unknown): boolean => typeof value === 'string' && newUuids.test(value.trim());

const newUuids = new RegExp(
  String.raw`^(?:(?:\w+\.)?(?:${extensionUuid})|${uuid} ${serverUuid} uuid_string)\(\)$`.replaceAll(' ', '|'),
  'i',
);

export const redshiftWordings = [
  ...toWordings([
    ...common,
    ...warehouse,
    ...each(`${now} current_timestamp localtimestamp ${serverNow} ${utcNow}`, '()', 'GETDATE()'),
    ...each('localtimestamp systimestamp', '', 'SYSDATE'),
    ['curdate()', 'CURRENT_DATE'],
    ...each(serverUser, '()', 'CURRENT_USER'),
    ...each('isnull ifnull', '(', 'NVL('),
  ]),
  // Behind AS and behind a table it takes them as well.
  reserved('delta language open percent permissions raw snapshot system tag', '"$&"', String.raw`(?<!\.|\bas\s{1,9})`),
];
