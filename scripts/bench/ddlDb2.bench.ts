/*
 * Writes a Db2 script of 540 tables and times its parsing. The script is created once, when the
 * module loads, since the name of the measure tells its size. Columns, types and references follow
 * from the table's number alone, so the text is the same each time and results can be compared.
 */
import type { Measure } from './measure.ts';
import { timeParseAlone } from './parseAlone.ts';

const types = [
  'INTEGER',
  'DECIMAL(12,2) WITH DEFAULT 0',
  'VARCHAR(80 OCTETS)',
  "VARCHAR(255 OCTETS) WITH DEFAULT 'new'",
  'DATE',
  'TIMESTAMP WITH DEFAULT CURRENT TIMESTAMP',
  'CLOB(1048576 OCTETS) LOGGED NOT COMPACT',
];

/** Creates a table like the database's own export tool, followed by its keys. */
const createTable = (table: number, tableCount: number): string => {
  const name = `"APP"."TABLE_${table}"`;
  // Gives 12 to 25 columns: table 15 has 12 + 1 = 13.
  const columns = Array.from({ length: 12 + (table % 14) }, (_, column) => {
    // As 5 and the 7 types share no factor, seven columns in a row have seven different types. In
    // table 1, column 0 takes type 3 and column 1 takes type 8 % 7 = 1.
    const type = types[(table * 3 + column * 5) % types.length];
    return `\t\t  "COLUMN_${column}" ${type}${(table + column) % 3 === 0 ? ' NOT NULL' : ''} `;
  });
  // The remainder in the foreign key keeps its target among the tables of the dump: of 540, table
  // 20 refers to table 620 % 540 = 80.
  return `
------------------------------------------------
-- DDL Statements for Table ${name}
------------------------------------------------

CREATE TABLE ${name}  (
\t\t  "ID" BIGINT NOT NULL GENERATED ALWAYS AS IDENTITY (
\t\t    START WITH +1
\t\t    INCREMENT BY +1
\t\t    MINVALUE +1
\t\t    MAXVALUE +9223372036854775807
\t\t    NO CYCLE
\t\t    CACHE 20
\t\t    NO ORDER ) ,
${columns.join(',\n')})
\t\t IN "USERSPACE1"
\t\t ORGANIZE BY ROW;

COMMENT ON TABLE ${name} IS 'What the table holds, in a sentence';
COMMENT ON COLUMN ${name}."ID" IS 'Tells the rows apart';

ALTER TABLE ${name}
\tADD CONSTRAINT "TABLE_${table}_PK" PRIMARY KEY
\t\t("ID")
\tENFORCED;

CREATE INDEX "APP"."TABLE_${table}_INDEX" ON ${name}
\t\t("COLUMN_1" ASC, "COLUMN_0" DESC)
\t\tCOMPRESS NO
\t\tINCLUDE NULL KEYS ALLOW REVERSE SCANS;

ALTER TABLE ${name}
\tADD CONSTRAINT "TABLE_${table}_FK" FOREIGN KEY
\t\t("COLUMN_0")
\tREFERENCES "APP"."TABLE_${(table * 31) % tableCount}"
\t\t("ID")
\tON DELETE CASCADE
\tON UPDATE NO ACTION
\tENFORCED
\tENABLE QUERY OPTIMIZATION;
`;
};

const createDump = (tableCount: number): string =>
  Array.from({ length: tableCount }, (_, table) => createTable(table, tableCount)).join('\n');

const dump = createDump(540);

export const measures: readonly Measure[] = [
  {
    name: `Db2 dump of 540 tables, ${(dump.length / 1e6).toFixed(1)} MB, in a new process`,
    run: () => timeParseAlone('db2', dump),
  },
];
