/*
 * Writes an Oracle script of 640 tables and times its parsing. The script is created while the
 * module loads, as its size is part of the measure's name, and it depends on nothing but the
 * numbers of tables and columns.
 */
import type { Measure } from './measure.ts';
import { timeParseAlone } from './parseAlone.ts';

const types = [
  'NUMBER(10,0)',
  'NUMBER(12,2) DEFAULT 0',
  'VARCHAR2(80 BYTE)',
  "VARCHAR2(255 CHAR) DEFAULT 'new'",
  'DATE DEFAULT SYSDATE',
  'TIMESTAMP (6) WITH TIME ZONE',
  'CLOB',
];

/** Creates a table like the database's own export tool. */
const createTable = (table: number, tableCount: number): string => {
  // Each column brings its own comma, because the constraints follow in the same parentheses. That
  // is why the columns are joined with nothing between them.
  const columns = Array.from({ length: 12 + (table % 14) }, (_, column) => {
    // Table 2 starts with type 6, and its next column has type 11 % 7 = 4.
    const type = types[(table * 3 + column * 5) % types.length];
    return `\t"COLUMN_${column}" ${type}${(table + column) % 3 === 0 ? ' NOT NULL ENABLE' : ''}, \n`;
  });
  // Stands twice in each table, for the index of the primary key and for the table itself.
  const storage = `STORAGE(INITIAL 65536 NEXT 1048576 MINEXTENTS 1 MAXEXTENTS 2147483645
  PCTINCREASE 0 FREELISTS 1 FREELIST GROUPS 1
  BUFFER_POOL DEFAULT FLASH_CACHE DEFAULT CELL_FLASH_CACHE DEFAULT)`;
  return `
  CREATE TABLE "APP"."TABLE_${table}" 
   (\t"ID" NUMBER(10,0) NOT NULL ENABLE, 
${columns.join('')}\t CONSTRAINT "TABLE_${table}_PK" PRIMARY KEY ("ID")
  USING INDEX PCTFREE 10 INITRANS 2 MAXTRANS 255 COMPUTE STATISTICS 
  ${storage}
  TABLESPACE "USERS"  ENABLE, 
\t CONSTRAINT "TABLE_${table}_FK" FOREIGN KEY ("COLUMN_0")
\t  REFERENCES "APP"."TABLE_${(table * 31) % tableCount}" ("ID") ENABLE
   ) SEGMENT CREATION IMMEDIATE 
  PCTFREE 10 PCTUSED 40 INITRANS 1 MAXTRANS 255 
 NOCOMPRESS LOGGING
  ${storage}
  TABLESPACE "USERS" ;

   COMMENT ON COLUMN "APP"."TABLE_${table}"."ID" IS 'Tells the rows apart';
   COMMENT ON TABLE "APP"."TABLE_${table}"  IS 'What the table holds, in a sentence';
`;
};

const createDump = (tableCount: number): string =>
  Array.from({ length: tableCount }, (_, table) => createTable(table, tableCount)).join('\n');

const dump = createDump(640);

export const measures: readonly Measure[] = [
  {
    name: `Oracle dump of 640 tables, ${(dump.length / 1e6).toFixed(1)} MB, in a new process`,
    run: () => timeParseAlone('oracle', dump),
  },
];
