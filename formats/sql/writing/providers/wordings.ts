import { type Sample, toWordings, type Wording } from '../samples.ts';

// Nothing on the left may have a meaning in the database that the table is for, or it would change SQL that a person
// has written for that database.

const listWords = (names: string): readonly string[] => names.split(' ');

/** A sample for each of the names, with the same text behind it. */
const each = (names: string, rest: string, to: string): readonly Sample[] =>
  listWords(names).map((name) => [name + rest, to]);

/** Names that other databases allow without quotes. `START WITH` isn't one. */
const reserved = (names: string, to: string, before = ''): Wording => [
  new RegExp(String.raw`(?<![\w@#$:"])${before}(?:${names.replaceAll(' ', '|')})\b(?!\s+with\b| ?['"(])`, 'gi'),
  to,
];

/** Whether the name is also a function without brackets in other databases. A column may have the same name. */
export const isFunctionElsewhere = (name: string): boolean =>
  /^(?:sysdate|systimestamp|localtime(?:stamp)?)$/i.test(name);

const now = 'now transaction_timestamp statement_timestamp clock_timestamp';
const serverNow = 'sysdatetime sysdatetimeoffset';
const utcNow = 'getutcdate sysutcdatetime utc_timestamp';
const serverUser = 'suser_sname suser_name user_name';
const uuid = 'uuidv4 uuidv7 uuid sys_guid';
const serverUuid = 'newid newsequentialid';
/** These functions may be in any schema. */
const extensionUuid = 'gen_random_uuid uuid_generate_v4 uuid_generate_v1';

const newUuid = (to: string, names: string): readonly Sample[] => [
  ...each(`${uuid} ${names}`, '()', to),
  ...listWords(extensionUuid).flatMap((name): readonly Sample[] => [
    [`$name.${name}()`, to],
    [`${name}()`, to],
  ]),
];

/** Texts that PostgreSQL, Oracle and Db2 print and that none of these databases knows. */
const common: readonly Sample[] = [
  // pg_dump writes the operators of extensions like this: each `=` and `~~` of a citext.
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
  ['count(*) FILTER (WHERE $rest)', 'COUNT(CASE WHEN $rest THEN 1 END)'],
  ['$name($a) FILTER (WHERE $rest)', '$name(CASE WHEN $rest THEN $a END)'],
  ['datediff($a, $b)', 'DATEDIFF(DAY, $b, $a)'],
  ['date_add($a, INTERVAL $number $name)', 'DATEADD($name, $number, $a)'],
  ['date_sub($a, INTERVAL $number $name)', 'DATEADD($name, -$number, $a)'],
  ['empty_clob()', "''"],
  ['AS varchar2($sizes)', 'AS VARCHAR($sizes)'],
  ['AS nvarchar2($sizes)', 'AS NVARCHAR($sizes)'],
  ['ON OVERFLOW TRUNCATE $text WITH COUNT', ''],
];

/** Joins the values of a group of rows in one text. MySQL puts a comma between them by default. */
const listInText = (to: string): readonly Sample[] => [
  ['string_agg($a, $b ORDER BY $rest)', `${to}($a, $b) WITHIN GROUP (ORDER BY $rest)`],
  ['group_concat($a ORDER BY $rest SEPARATOR $text)', `${to}($a, $text) WITHIN GROUP (ORDER BY $rest)`],
  ['group_concat($a ORDER BY $rest)', `${to}($a, ',') WITHIN GROUP (ORDER BY $rest)`],
  ['group_concat($a SEPARATOR $text)', `${to}($a, $text)`],
  ['group_concat($a)', `${to}($a, ',')`],
];

/** `CAST(a AS signed)` */
const castTypes = (types: Readonly<Record<string, string>>): readonly Sample[] =>
  Object.entries(types)
    .flatMap(([names, to]) => each(names, ')', `${to})`))
    .map(([from, to]) => [`AS ${from}`, `AS ${to}`]);

/** Texts that Redshift prints as well, which is derived from PostgreSQL. */
const postgres: readonly Sample[] = [
  ...common,
  ["('now'::text)::date", 'CURRENT_DATE'],
  ["('now'::text)::$type", 'CURRENT_TIMESTAMP'],
  ['!~~*', 'NOT ILIKE'],
  ['~~*', 'ILIKE'],
  ['!~~', 'NOT LIKE'],
  ['~~', 'LIKE'],
];

/** Snowflake has this type itself. */
const numbersOfOracle: readonly Sample[] = [
  ['AS number($sizes)', 'AS DECIMAL($sizes)'],
  ['AS number)', 'AS DECIMAL(38, 10))'],
];

/** PostgreSQL prints brackets around the value, and people write none. */
const cast = (type: string, to: string): readonly Sample[] => [
  [`($value)::${type}`, to],
  [`$value::${type}`, to],
];

/** Columns with truth values aren't conditions here. */
const compareTruth = (from: string, to: string): readonly Sample[] => [
  [`NOT ${from}$end`, `${to} = 0`],
  [`WHERE ${from}$end`, `WHERE ${to} = 1`],
  [`ON ${from}$end`, `ON ${to} = 1`],
  [`CASE WHEN ${from}$end`, `CASE WHEN ${to} = 1`],
  [`OR ${from}$end`, `OR ${to} = 1`],
  // The AND of a BETWEEN comes before a value. PostgreSQL prints no BETWEEN.
  [`AND ${from}$end`, `AND ${to} = 1`, 'BETWEEN'],
];

/** A text that counts as a number has another order, and can't be added up. Elsewhere, SQL Server converts it by itself. */
const countAsNumbers = listWords('max min sum avg').flatMap((name) =>
  Object.entries({ integer: 'CAST($value AS INT)', bigint: 'CAST($value AS BIGINT)', numeric: '$value * 1.0' }).flatMap(
    ([type, to]) =>
      cast(`${type})`, `${to})`).map(([from, written]): Sample => [`${name}(${from}`, `${name}(${written}`]),
  ),
);

export const mssqlWordings = [
  ...toWordings([
    ...postgres,
    ['(($path IS NULL))::$type', 'IIF($path IS NULL, 1, 0)'],
    ['(($path IS NOT NULL))::$type', 'IIF($path IS NOT NULL, 1, 0)'],
    ['($path IS NULL)::$type', 'IIF($path IS NULL, 1, 0)'],
    ['($path IS NOT NULL)::$type', 'IIF($path IS NOT NULL, 1, 0)'],
    // Truth values can't be added here.
    ['($path)::integer +', 'CAST($path AS INT) +'],
    ['+ ($path)::integer', '+ CAST($path AS INT)'],
    ['bool_or($path)', 'MAX(CAST($path AS INT))'],
    ['bool_and($path)', 'MIN(CAST($path AS INT))'],
    ['($path IS NULL) <> ($other IS NULL)', '(IIF($path IS NULL, 1, 0) <> IIF($other IS NULL, 1, 0))'],
    ['($path IS NULL) = ($other IS NULL)', '(IIF($path IS NULL, 1, 0) = IIF($other IS NULL, 1, 0))'],
    ['($path IS NOT NULL) <> ($other IS NOT NULL)', '(IIF($path IS NULL, 1, 0) <> IIF($other IS NULL, 1, 0))'],
    ['($path IS NOT NULL) = ($other IS NOT NULL)', '(IIF($path IS NULL, 1, 0) = IIF($other IS NULL, 1, 0))'],
    ['num_nonnulls($a, $rest)', '(num_nonnulls($a) + num_nonnulls($rest))'],
    ['num_nonnulls($a)', 'IIF($a IS NOT NULL, 1, 0)'],
    ['timezone($text::text, now())', 'now() AT TIME ZONE $text'],
    ['timezone($text, now())', 'now() AT TIME ZONE $text'],
    // SQL Server's CURRENT_TIMESTAMP has no zone that could be converted.
    ['now() AT TIME ZONE', 'SYSDATETIMEOFFSET() AT TIME ZONE'],
    ['CURRENT_TIMESTAMP AT TIME ZONE $text::text', 'SYSDATETIMEOFFSET() AT TIME ZONE $text'],
    // The quotient of whole numbers would lose its fraction.
    ...['numeric', 'numeric($sizes)', 'double precision', 'real'].flatMap((type) =>
      cast(`${type} /`, '$value * 1.0 /'),
    ),
    ['$path.NEXTVAL', 'NEXT VALUE FOR $path'],
    // These casts cut something off, unlike others.
    ...cast('date', 'CONVERT(DATE, $value)'),
    ...cast('time without time zone', 'CONVERT(TIME, $value)'),
    ...cast('time', 'CONVERT(TIME, $value)'),
    ...countAsNumbers,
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
    ['substring($a FROM $b FOR $c)', 'SUBSTRING($a, $b, $c)'],
    ['substr($a, -$number)', 'RIGHT($a, $number)'],
    ...each('substr substring', '($a, $b)', 'SUBSTRING($a, $b, LEN($a))'),
    ['substr(', 'SUBSTRING('],
    ['ucase(', 'UPPER('],
    ['lcase(', 'LOWER('],
    ['if($path,', 'IIF($path = 1,'],
    ['if(', 'IIF('],
    ['json_valid($value)', 'ISJSON($value) = 1'],
    ['$value IS JSON', 'ISJSON($value) = 1'],
    ...each('json_object jsonb_build_object json_build_object', '()', "N'{}'"),
    ...each('json_array jsonb_build_array json_build_array', '()', "N'[]'"),
    ['md5(random())', "LOWER(REPLACE(NEWID(), '-', ''))"],
    ['random()', 'RAND()'],
    ['uuid_to_bin(NEWID())', 'NEWID()'],
    ['uuid_to_bin(NEWID(), $number)', 'NEWID()'],
    ['empty_blob()', '0x'],
    ['mod($value, $number)', '$value % $number'],
    ['mod($a, $b)', '(($a) % ($b))'],
    ...each('instr strpos posstr', '($a, $b)', 'CHARINDEX($b, $a)'),
    ['position($a IN $b)', 'CHARINDEX($a, $b)'],
    ['locate(', 'CHARINDEX('],
    ...each('to_char to_nchar', '($a)', 'CONVERT(VARCHAR(40), $a)'),
    ["to_date($a, 'yyyy-mm-dd')", 'CONVERT(DATE, $a)'],
    ...each('to_date to_timestamp', "($a, 'yyyy-mm-dd hh24:mi:ss')", 'CONVERT(DATETIME2, $a)'),
    ["trunc($a, 'mm')", 'DATEADD(MONTH, DATEDIFF(MONTH, 0, $a), 0)'],
    ["trunc($a, 'yyyy')", 'DATEADD(YEAR, DATEDIFF(YEAR, 0, $a), 0)'],
    ["trunc($a, '$unit')", 'DATEADD($unit, DATEDIFF($unit, 0, $a), 0)'],
    ['lpad($a, $b, $c)', 'RIGHT(REPLICATE($c, $b) + CONVERT(VARCHAR(4000), $a), $b)'],
    ['rpad($a, $b, $c)', 'LEFT(CONVERT(VARCHAR(4000), $a) + REPLICATE($c, $b), $b)'],
    // Behind an OFFSET, this is SQL Server's own syntax.
    ['FETCH FIRST $number ROWS ONLY', 'LIMIT $number', 'OFFSET'],
    // In SQL Server, empty values always sort lowest.
    ['DESC NULLS LAST', 'DESC'],
    ['nvl2($a, $b, $c)', 'IIF($a IS NOT NULL, $b, $c)'],
    ['decode($a, $b, $c, $rest)', 'IIF($a = $b, $c, decoded($a, $rest))'],
    ['decoded($a, $b, $c, $rest)', 'IIF($a = $b, $c, decoded($a, $rest))'],
    ...each('decode decoded', '($a, $b, $c)', 'IIF($a = $b, $c, NULL)'),
    ['decoded($a, $b)', '$b'],
    ['listagg(', 'STRING_AGG('],
    ...listInText('STRING_AGG'),
    ["date_part('week', $a)", 'DATEPART(ISO_WEEK, $a)'],
    ["date_part('$unit', $a)", 'DATEPART($unit, $a)'],
    ['row_number() OVER ()', 'ROW_NUMBER() OVER (ORDER BY (SELECT NULL))'],
    // Weeks begin on Monday, and so did the first day of all.
    ["date_trunc('week', $b)", 'DATEADD(DAY, DATEDIFF(DAY, 0, $b) / 7 * 7, 0)'],
    ["date_trunc('$unit', $b)", 'DATEADD($unit, DATEDIFF($unit, 0, $b), 0)'],
    ['extract(epoch FROM $a)', "DATEDIFF_BIG(SECOND, '1970-01-01', $a)"],
    ['unix_timestamp()', "DATEDIFF_BIG(SECOND, '1970-01-01', GETUTCDATE())"],
    // SQL Server counts each New Year, and no whole years.
    [
      'timestampdiff($name, $a, $b)',
      '(DATEDIFF($name, $a, $b) - IIF(DATEADD($name, DATEDIFF($name, $a, $b), $a) > $b, 1, 0))',
    ],
    ['timestampadd(', 'DATEADD('],
    ['date($a)', 'CONVERT(DATE, $a)'],
    ...listWords('hour minute second quarter week').map((unit): Sample => [`${unit}($a)`, `DATEPART(${unit}, $a)`]),
    ['last_day(', 'EOMONTH('],
    ['add_months($a, $b)', 'DATEADD(MONTH, $b, $a)'],
    ['pow(', 'POWER('],
    ['ceil(', 'CEILING('],
    ['ln(', 'LOG('],
    ['atan2(', 'ATN2('],
    ['chr(', 'CHAR('],
    ...each('octet_length lengthb', '(', 'DATALENGTH('),
    ['repeat(', 'REPLICATE('],
    ['dayofmonth(', 'DAY('],
    ['btrim($a)', 'TRIM($a)'],
    ['trim(BOTH FROM $a)', 'TRIM($a)'],
    ['trunc($a, $number)', 'ROUND($a, $number, 1)'],
    ['truncate($a, $b)', 'ROUND($a, $b, 1)'],
    ...each('stddev stddev_samp', '(', 'STDEV('),
    ['stddev_pop(', 'STDEVP('],
    ...each('variance var_samp', '(', 'VAR('),
    ['var_pop(', 'VARP('],
    ['FROM dual', ''],
    ['WITH RECURSIVE', 'WITH'],
    ['MINUS SELECT', 'EXCEPT SELECT'],
    ['AS char charset $name)', 'AS VARCHAR(MAX))'],
    // No number becomes a TEXT here, and that can't be joined to others.
    ...castTypes({
      'signed unsigned': 'BIGINT',
      'string clob text': 'VARCHAR(MAX)',
      jsonb: 'NVARCHAR(MAX)',
      boolean: 'BIT',
      double: 'FLOAT',
      uuid: 'UNIQUEIDENTIFIER',
    }),
    ...numbersOfOracle,
    ['EXTRACT(week FROM ', 'DATEPART(ISO_WEEK, '],
    ...listWords('year quarter month day hour minute second').map((unit): Sample => [
      `EXTRACT(${unit} FROM `,
      `DATEPART(${unit}, `,
    ]),
    // A query may have a column with this name, and give it another name behind it.
    ['DATE $text', '$text', 'SELECT'],
    ['TIMESTAMP $text', '$text', 'SELECT'],
    ['ON true', 'ON 1 = 1'],
    ['WHERE true', 'WHERE 1 = 1'],
    ['ON (true)', 'ON 1 = 1'],
    ['$path IS true', '$path = 1'],
    ['$path IS false', '$path = 0'],
    ['$path IS NOT true', 'ISNULL($path, 0) = 0'],
    ['$path IS NOT false', 'ISNULL($path, 1) = 1'],
    ['= true', '= 1'],
    ['= false', '= 0'],
    ['<> true', '<> 1'],
    ['<> false', '<> 0'],
    ['||', '+'],
    // By default, SQL Server compares texts without case.
    ['ILIKE', 'LIKE'],
    ['$start$path$joined', '$path = 1'],
    ['(COALESCE($a, false)$joined', '(COALESCE($a, 0) = 1'],
    ...compareTruth('$path', '$path'),
    ...compareTruth('COALESCE($a, false)', 'COALESCE($a, 0)'),
    ['true', '1'],
    ['false', '0'],
  ]),
  reserved('database disk file function key load open plan procedure public rule save transaction', '[$&]'),
];

const castByHand = '$path::';

/** SQL Server has numbers for its date formats: `CONVERT(varchar(10), a, 103)`. It shows those numbers in brackets. */
const numberedFormats = (
  [
    [10, 101, 'MM/DD/YYYY'],
    [10, 103, 'DD/MM/YYYY'],
    [10, 104, 'DD.MM.YYYY'],
    [10, 120, 'YYYY-MM-DD'],
    [8, 108, 'HH24:MI:SS'],
    [8, 112, 'YYYYMMDD'],
  ] as const
).flatMap(([length, style, format]) =>
  listWords('varchar nvarchar char').flatMap((type) =>
    [style, `(${style})`].map((number): Sample => [
      `convert(${type}(${length}), $a, ${number})`,
      `TO_CHAR($a, '${format}')`,
    ]),
  ),
);

const warehouse: readonly Sample[] = [
  // In these databases, NUMERIC without sizes holds whole numbers.
  ['($value)::numeric /', '$value * 1.0 /', castByHand],
  ['($value)::numeric', '$value', castByHand],
  // Types with a schema, such as PostgreSQL's enumerations.
  ['::$schema.$name', ''],
  ['timezone($text::text, now())', 'CONVERT_TIMEZONE($text, now())'],
  ['timezone($text, now())', 'CONVERT_TIMEZONE($text, now())'],
  ['now() AT TIME ZONE $text::text', 'CONVERT_TIMEZONE($text, now())'],
  ['now() AT TIME ZONE $text', 'CONVERT_TIMEZONE($text, now())'],
  ['INTERVAL $number $name', "INTERVAL '$number $name'"],
  ['N$text', '$text'],
  ['WITH (NOLOCK)', ''],
  ['TOP ($number)', 'TOP $number'],
  ['atn2(', 'ATAN2('],
  ...numberedFormats,
  ['datepart(', 'DATE_PART('],
  ['eomonth(', 'LAST_DAY('],
  ['lcase(', 'LOWER('],
  ['ucase(', 'UPPER('],
  ...listInText('LISTAGG'),
  ['string_agg(', 'LISTAGG('],
  ...castTypes({
    'signed unsigned': 'BIGINT',
    bit: 'BOOLEAN',
    'datetime2 datetime2() smalldatetime': 'TIMESTAMP',
    uniqueidentifier: 'VARCHAR(36)',
    money: 'DECIMAL(19, 4)',
  }),
  // Only SQL Server joins texts with a plus.
  ['$words + ', '$words || '],
  ['+ $words', '|| $words'],
  ['|| $value +', '|| $value ||'],
  ['+ $value ||', '|| $value ||'],
];

export const snowflakeWordings = [
  ...toWordings([
    ...postgres,
    ...warehouse,
    ...castTypes({ 'nvarchar(max) varchar(max)': 'VARCHAR' }),
    ['AS char charset $name)', 'AS VARCHAR)'],
    ['::bpchar', ''],
    ['::time without time zone', '::time'],
    ['::character varying(', '::varchar('],
    ['::character varying', '::varchar'],
    ["'$number $name'::interval", "INTERVAL '$number $name'"],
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
    ...each('if iif', '(', 'IFF('),
    ['convert($type, $a)', 'CAST($a AS $type)'],
    ...each('char_length character_length', '(', 'LENGTH('),
    ...each('instr strpos', '($a, $b)', 'POSITION($b, $a)'),
    ['locate(', 'POSITION('],
    ['substring($a FROM $b FOR $c)', 'SUBSTRING($a, $b, $c)'],
    ['replicate(', 'REPEAT('],
    ['ceiling(', 'CEIL('],
    ['log10(', 'LOG(10, '],
    ['rand()', 'UNIFORM(0::FLOAT, 1::FLOAT, RANDOM())'],
    ['stuff(', 'INSERT('],
    ['starts_with(', 'STARTSWITH('],
    ['NEXT VALUE FOR $path', '$path.NEXTVAL'],
    ['bool_or(', 'BOOLOR_AGG('],
    ['bool_and(', 'BOOLAND_AGG('],
  ]),
  reserved('increment start trigger', '"$&"'),
];

export const redshiftWordings = [
  ...toWordings([
    ...common,
    ...warehouse,
    ...each(`${now} current_timestamp localtimestamp ${serverNow} ${utcNow}`, '()', 'GETDATE()'),
    ...each('localtimestamp systimestamp', '', 'SYSDATE'),
    ['curdate()', 'CURRENT_DATE'],
    ...each(serverUser, '()', 'CURRENT_USER'),
    ...each('isnull ifnull', '(', 'NVL('),
    ...each('if iif', '($a, $b, $c)', 'CASE WHEN $a THEN $b ELSE $c END'),
    ['instr($a, $b)', 'STRPOS($a, $b)'],
    ['locate($a, $b)', 'STRPOS($b, $a)'],
    ['concat($a, $b, $rest)', 'CONCAT(CONCAT($a, $b), $rest)'],
    ...listWords('year quarter month week day hour minute second').map((unit): Sample => [
      `${unit}($a)`,
      `DATE_PART(${unit}, $a)`,
    ]),
    ...castTypes({ 'nvarchar(max)': 'VARCHAR(MAX)' }),
    ...numbersOfOracle,
    ['AS char charset $name)', 'AS VARCHAR(MAX))'],
    ['rand()', 'RANDOM()'],
    ['log10(', 'LOG('],
    ['space($a)', "REPEAT(' ', $a)"],
    ['FETCH FIRST $number ROWS ONLY', 'LIMIT $number'],
    ['truncate(', 'TRUNC('],
    ['regexp_like($a, $b)', '$a ~ $b'],
    ['FROM dual', ''],
  ]),
  // Behind AS and behind a table, these names are allowed, too.
  reserved('delta language open percent permissions raw snapshot system tag', '"$&"', String.raw`(?<!\.|\bas\s{1,9})`),
];
