/*
 * Guards how the column types of each SQL dialect are mapped to the example target. Every type
 * name in a dialect's record becomes a table with one column, the script goes through the real
 * reader, and the descriptions of the columns shrink to one digest.
 */
import { expect, test } from 'vitest';
import { digestValue } from '../../../model/sourceDigest.ts';
import { exampleTarget as target } from '../../../testing/examplePlugin.ts';
import { readText } from '../../../testing/readText.ts';
import { describeType } from '../../importing/statements.ts';
import { dialectRecords } from '../dialects.ts';
import { readDdl } from '../readDdl.ts';

test('whoever gives a type of a script another one than before raises `typeMapping`, and then renews these digests', async () => {
  const mappings: Record<string, string> = {};
  for (const [dialect, { types }] of Object.entries(dialectRecords)) {
    const text = types.split(' ').map((type) => `CREATE TABLE t_${type} (c ${type});`);
    const { parts } = await readText(readDdl, { text: text.join('\n'), target, options: { dialect } });
    const columns = parts.collections?.map(({ collectionName, properties = [] }) => [
      collectionName,
      properties.map((column) => describeType(target, column)),
    ]);
    // Table names are part of the digest, so a type that is added to the record changes it too.
    mappings[dialect] = digestValue(columns);
  }
  // A new dialect needs an entry here, since all keys are compared.
  expect(mappings).toEqual({
    db2: 'p2Zm',
    hive: 'B8rW',
    mariadb: 'ZK0Z',
    mssql: 'RTnj',
    mysql: 'DmTe',
    oracle: 'lsPP',
    postgres: 'WFu-',
    redshift: '75tW',
    snowflake: '7zaq',
    teradata: 'XON5',
    'yugabytedb-ysql': 'WFu-',
  });
});
