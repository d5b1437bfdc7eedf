/*
 * Collects the words to offer while somebody writes SQL: names out of the model, functions and
 * keywords out of fixed lists. Tables and views are joined, their fields are gathered from every
 * level, and both pass through `toNames`, which drops repeats. The dialect found for the target
 * picks the functions that are added to the common ones. The result maps each kind to its words,
 * the shape that `CodeEditor` takes as `words`.
 */
import type { TargetConfigs } from '../../../config/target.ts';
import { findDialectOf } from '../../../formats/sql/dialectNames.ts';
import type { Field } from '../../../model/field.ts';
import type { Model } from '../../../model/model.ts';
import { textOf } from '../../../model/objects.ts';

/** What a person may want to write in an expression or a query, by what it is. */
export const listSqlWords = (target: TargetConfigs, model: Model): ReadonlyMap<string, readonly string[]> => {
  // A model may lack either list. Without both, the tables and columns are empty, and the
  // functions and keywords are still offered.
  const { collections = [], views = [] } = model;
  const tables = [...collections, ...views];
  // Puts each field before those nested in it: an `address` with `city` and `zip` gives address,
  // city, zip, each without its path. Tables go through the same function, as their fields are in
  // `properties`, too. A field without any ends the recursion.
  const listFields = ({ properties = [] }: Pick<Field, 'properties'>): readonly Field[] =>
    properties.flatMap((field) => [field, ...listFields(field)]);
  // A target without a dialect, or with one that has no entry in `functionsByDialect`, gets the
  // common functions alone.
  const dialect = findDialectOf(target)?.key ?? '';

  // The space between the two lists of functions matters: without it, `UPPER` and the first word
  // of the dialect would become one.
  return new Map([
    ['table', toNames(tables)],
    ['column', toNames(tables.flatMap(listFields))],
    ['function', toWords(`${commonFunctions} ${functionsByDialect[dialect] ?? ''}`)],
    ['keyword', toWords(keywords)],
  ]);
};

/** Scripts name an item by its technical name, where it has one. */
const toNames = (items: readonly Readonly<Record<string, unknown>>[]): readonly string[] => [
  ...new Set(items.flatMap(({ code, collectionName, name }) => textOf(code || collectionName || name) || [])),
];

/**
 * Splits at any run of white space, so the lists may be wrapped and indented freely. Where a
 * dialect adds nothing, a space is left at the end of the joined text; without the trim it would
 * give an empty word.
 */
const toWords = (text: string): readonly string[] => text.trim().split(/\s+/);

/**
 * `LEFT` and `RIGHT` are also functions in the lists for `mysql` and `mssql`, so they are offered
 * there under both kinds.
 */
const keywords = `ALL AND ANY AS ASC BETWEEN BY CASE CROSS DESC DISTINCT ELSE END EXCEPT EXISTS FALSE FROM FULL GROUP
  HAVING IN INNER INTERSECT IS JOIN LEFT LIKE NOT NULL ON OR ORDER OUTER OVER PARTITION RIGHT SELECT THEN TRUE UNION
  USING VALUES WHEN WHERE WITH`;

/**
 * Repeats aren't removed when a dialect's list is added, so a function that is put here has to
 * leave those lists.
 */
const commonFunctions = `ABS AVG CAST COALESCE COUNT DENSE_RANK FLOOR LAG LEAD LOWER MAX MIN NULLIF POWER RANK REPLACE
  ROUND ROW_NUMBER SQRT SUM TRIM UPPER`;

/**
 * Serves `yugabytedb-ysql` as well, so a change here reaches both.
 */
const postgres = `AGE ARRAY_AGG CEIL CONCAT CONCAT_WS CURRENT_DATE CURRENT_TIMESTAMP DATE_PART DATE_TRUNC EXTRACT
  GEN_RANDOM_UUID GENERATE_SERIES GREATEST INITCAP JSONB_AGG JSONB_BUILD_OBJECT LEAST LENGTH LPAD LTRIM MD5 NOW POSITION
  REGEXP_REPLACE RPAD RTRIM SPLIT_PART STRING_AGG SUBSTRING TO_CHAR TO_DATE TO_NUMBER TO_TIMESTAMP`;

const mysql = `CEILING CHAR_LENGTH CONCAT CONCAT_WS CURDATE CURRENT_TIMESTAMP DATE_ADD DATE_FORMAT DATE_SUB DATEDIFF
  GREATEST GROUP_CONCAT IF IFNULL LEAST LEFT LENGTH LOCATE LPAD LTRIM MOD MONTH NOW RIGHT RPAD RTRIM STR_TO_DATE
  SUBSTRING TIMESTAMPDIFF UNIX_TIMESTAMP UUID YEAR`;

/** The functions that people use in checks and views; a database has hundreds more. */
const functionsByDialect: Readonly<Record<string, string>> = {
  postgres,
  'yugabytedb-ysql': postgres,
  mysql,
  mariadb: mysql,
  redshift: `CEIL CONCAT CURRENT_DATE DATEADD DATEDIFF DATE_PART DATE_TRUNC DECODE EXTRACT GETDATE GREATEST INITCAP
    LEAST LEN LISTAGG LPAD LTRIM MD5 NVL NVL2 REGEXP_REPLACE RPAD RTRIM SPLIT_PART SUBSTRING SYSDATE TO_CHAR TO_DATE
    TO_NUMBER TO_TIMESTAMP`,
  mssql: `CEILING CHARINDEX CONCAT CONVERT CURRENT_TIMESTAMP DATALENGTH DATEADD DATEDIFF DATENAME DATEPART DAY EOMONTH
    FORMAT GETDATE GETUTCDATE IIF ISNULL LEFT LEN LTRIM MONTH NEWID PATINDEX RIGHT RTRIM STRING_AGG STUFF SUBSTRING
    SYSDATETIME SYSUTCDATETIME TRY_CAST TRY_CONVERT YEAR`,
  oracle: `ADD_MONTHS CEIL CONCAT DECODE EXTRACT GREATEST INITCAP INSTR LAST_DAY LEAST LENGTH LISTAGG LPAD LTRIM MOD
    MONTHS_BETWEEN NVL NVL2 REGEXP_LIKE REGEXP_REPLACE REGEXP_SUBSTR RPAD RTRIM SUBSTR SYS_GUID SYSDATE SYSTIMESTAMP
    TO_CHAR TO_DATE TO_NUMBER TO_TIMESTAMP TRUNC`,
  db2: `CEILING CONCAT DAYS DIGITS EXTRACT GREATEST LEAST LENGTH LISTAGG LOCATE LPAD LTRIM MOD MONTH NVL RPAD RTRIM SUBSTR
    TIMESTAMP_FORMAT TO_CHAR TO_DATE TRUNCATE VARCHAR_FORMAT YEAR`,
  hive: `CEIL COLLECT_LIST COLLECT_SET CONCAT CONCAT_WS CURRENT_DATE DATE_ADD DATE_FORMAT DATE_SUB DATEDIFF EXPLODE
    FROM_UNIXTIME GET_JSON_OBJECT IF INSTR LENGTH MONTH NVL REGEXP_EXTRACT REGEXP_REPLACE SIZE SPLIT SUBSTR TO_DATE
    UNIX_TIMESTAMP YEAR`,
  snowflake: `ARRAY_AGG CEIL CONCAT CURRENT_DATE CURRENT_TIMESTAMP DATE_TRUNC DATEADD DATEDIFF DECODE FLATTEN IFF IFNULL
    INITCAP LENGTH LISTAGG LPAD NVL OBJECT_CONSTRUCT PARSE_JSON REGEXP_REPLACE RPAD SPLIT_PART SUBSTR TO_CHAR TO_DATE
    TO_NUMBER TO_TIMESTAMP TO_VARIANT TRY_CAST UUID_STRING ZEROIFNULL`,
  teradata: `ADD_MONTHS CHARACTER_LENGTH CURRENT_DATE EXTRACT INDEX LAST_DAY LPAD NULLIFZERO NVL OREPLACE RPAD SUBSTR
    TO_CHAR TO_DATE TRUNC ZEROIFNULL`,
};
