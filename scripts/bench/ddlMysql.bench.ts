/*
 * Measures two MySQL scripts of about 10 MB, one of table definitions and one of inserted rows,
 * each first through the parser alone and then through `readDdl`. The text is created when a
 * measure runs, but outside of the timed function.
 */
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import { parseDdl } from '../../formats/sql/parseDdl.ts';
import { readDdl } from '../../formats/sql/readDdl.ts';
import { readText } from '../../testing/readText.ts';
import { medianTime, type Measure } from './measure.ts';

const size = 10e6;

const repeat = (write: (number: number) => string): string => {
  const pieces: string[] = [];
  // Each piece gets its place as its number, from 0. The last one may go past `size`. `write` must
  // not return an empty text, or the loop wouldn't end.
  for (let length = 0; length < size; length += pieces.at(-1)!.length) pieces.push(write(pieces.length));
  return pieces.join('');
};

const types = [
  'int(11) NOT NULL',
  'varchar(255) COLLATE utf8mb4_bin DEFAULT NULL',
  "decimal(10,2) DEFAULT '0.00'",
  'datetime NOT NULL',
];

/**
 * The comments hold a semicolon inside of quotes, which must not end the statement. A key points
 * to the table at half the number, so table 7 refers to table 3, which the script has already
 * created; table 0 refers to itself.
 */
const writeTable = (number: number): string => `DROP TABLE IF EXISTS \`table_${number}\`;
/*!40101 SET character_set_client = utf8mb4 */;
CREATE TABLE \`table_${number}\` (
  \`id\` bigint(20) unsigned NOT NULL AUTO_INCREMENT,
${Array.from({ length: 20 }, (_, place) => `  \`column_${place}\` ${types[place % 4]} COMMENT 'What column ${place} holds; and why',`).join('\n')}
  PRIMARY KEY (\`id\`),
  KEY \`index_${number}\` (\`column_0\`,\`column_1\`),
  CONSTRAINT \`key_${number}\` FOREIGN KEY (\`column_0\`) REFERENCES \`table_${number >> 1}\` (\`id\`)
) ENGINE=InnoDB DEFAULT CHARSET=utf8mb4;
`;

const writeRows = (number: number): string =>
  `INSERT INTO \`rows\` VALUES ${Array.from({ length: 100 }, (_, row) => `(${number},${row},'it\\'s; a text',NULL,4.99)`).join()};\n`;

const measureScript = (name: string, create: () => string): readonly Measure[] => [
  {
    name: `10 MB of MySQL ${name}, parsed`,
    run: () => {
      const ddl = create();
      // Awaiting puts the whole parse inside the measured time, and `void` drops its result.
      return medianTime(async () => void (await parseDdl({ ddl, typeOfDb: 'mysql' })));
    },
  },
  {
    name: `10 MB of MySQL ${name}, as parts of a model`,
    run: () => {
      const text = create();
      return medianTime(
        async () => void (await readText(readDdl, { text, target: mongoDbTarget, options: { dialect: 'mysql' } })),
      );
    },
  },
];

export const measures: readonly Measure[] = [
  ...measureScript('tables', () => repeat(writeTable)),
  ...measureScript('rows', () => repeat(writeRows)),
];
