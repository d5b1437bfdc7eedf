/*
 * Runs `parseIndexesFromN1qlStatements` on whole scripts, from the definitions that a server
 * returns to handwritten ones with other statements in between. The expected records come in the
 * order of creation, less those dropped again. No test passes a function for errors, so any text
 * that can't be read has to throw.
 */
import { expect, test } from 'vitest';
import { parseIndexesFromN1qlStatements } from './parseIndexes.ts';

test('reads what a server lists', () => {
  // Together these cover every `indxType` and both kinds of partition. The emoji is one code point
  // but two units of a JavaScript string, so the texts behind it would be cut in the wrong place
  // if the two ways of counting were mixed.
  const definitions = [
    'CREATE PRIMARY INDEX `#primary` ON `travel` USING GSI WITH {  "defer_build":true }',
    'CREATE INDEX `by 😀` ON `travel`.`inventory`.`hotel`(`type`,(`geo`.`lat`) DESC,lower((`n`))) WHERE (`a` = "x")',
    'CREATE INDEX `visits` ON `beer`((distinct (array (`v`.`id`) for `v` in `schedule` end)),`type` DESC)',
    'CREATE INDEX `ids` ON default:`beer`((meta().`id`)) PARTITION BY HASH((meta().`id`))',
    'CREATE INDEX `last` ON `beer`(`a`) PARTITION BY HASH(`a`,`b`.`c`) WITH {"nodes":["n1:1","n2:1"],"num_replica":1}',
  ];
  expect(parseIndexesFromN1qlStatements(definitions.join(';\n'))).toEqual([
    {
      bucketName: 'travel',
      indxName: '#primary',
      isActivated: true,
      indxType: 'Primary',
      usingGSI: true,
      withOptions: { defer_build: true },
    },
    {
      bucketName: 'travel',
      collectionName: 'inventory.hotel',
      indxName: 'by 😀',
      isActivated: true,
      indxType: 'Secondary',
      indxKey: [
        { name: 'type', type: 'ascending' },
        { name: '`geo`.`lat`', type: 'descending' },
        { name: 'lower((`n`))', isExpression: true, type: 'ascending' },
      ],
      whereClause: '(`a` = "x")',
    },
    {
      bucketName: 'beer',
      indxName: 'visits',
      isActivated: true,
      indxType: 'Array',
      arrayExpr: '(distinct (array (`v`.`id`) for `v` in `schedule` end)),`type` DESC',
    },
    {
      bucketName: 'beer',
      indxName: 'ids',
      isActivated: true,
      indxType: 'Metadata',
      metadataExpr: '(meta().`id`)',
      partitionByHash: 'Expression',
      partitionByHashExpr: '(meta().`id`)',
    },
    {
      bucketName: 'beer',
      indxName: 'last',
      isActivated: true,
      indxType: 'Secondary',
      indxKey: [{ name: 'a', type: 'ascending' }],
      partitionByHash: 'Keys',
      partitionByHashKeys: [{ name: 'a' }, { name: '`b`.`c`' }],
      withOptions: { num_replica: 1, nodes: [{ nodeName: 'n1:1' }, { nodeName: 'n2:1' }] },
    },
  ]);
});

test('reads the indexes of a script, whatever else it does', () => {
  // The CREATE INDEX inside the inserted string must not count, the comment before WITH must not
  // break its statement, and BUILD INDEX adds no record.
  const script = `
    /* Sample data */
    INSERT INTO b (KEY, VALUE) VALUES ("1", { "a": "CREATE INDEX x ON b(y)" });
    CREATE INDEX a ON b(x) -- why
      WITH { 'nodes': 'n1:8091' };
    BUILD INDEX ON b(a);
    CREATE PRIMARY INDEX ON b;
  `;
  expect(parseIndexesFromN1qlStatements(script)).toMatchObject([
    { indxName: 'a', withOptions: { nodes: [{ nodeName: 'n1:8091' }] } },
    { indxName: '#primary' },
  ]);
  // Without comments no tokens are left, which gives an empty list and no error.
  expect(parseIndexesFromN1qlStatements(' -- nothing')).toEqual([]);
});

test('an index that the script drops again is gone', () => {
  // The name `i` exists in two buckets. Dropping `b.i` must leave the one in `c`, so a comparison
  // by name alone would fail here.
  const creation = 'CREATE PRIMARY INDEX ON b; CREATE INDEX i ON b(x); CREATE INDEX j ON b(x); CREATE INDEX i ON c(x)';
  const script = `${creation}; DROP INDEX b.i; DROP INDEX j IF EXISTS ON b; DROP PRIMARY INDEX ON b`;
  expect(parseIndexesFromN1qlStatements(script)).toMatchObject([{ bucketName: 'c', indxName: 'i' }]);
});

test('reads what newer servers add', () => {
  // In the second index, DESC belongs to a part of FLATTEN_KEYS, so the key list stays one text.
  const script = `
    CREATE INDEX a IF NOT EXISTS ON b(x INCLUDE MISSING DESC, y) WITH {"num_partition": 4};
    CREATE INDEX c ON b(DISTINCT ARRAY FLATTEN_KEYS(p.kind DESC, p.line) FOR p IN phones END)`;

  expect(parseIndexesFromN1qlStatements(script)).toMatchObject([
    {
      indxName: 'a',
      indxKey: [{ name: 'x', type: 'descending', includesMissing: true }, { name: 'y' }],
      withOptions: { num_partition: 4 },
    },
    { indxName: 'c', arrayExpr: 'DISTINCT ARRAY FLATTEN_KEYS(p.kind DESC, p.line) FOR p IN phones END' },
  ]);
});

// Columns count from 0. The misspelt `CRAETE` can pass as a name, so the error is reported at the
// word behind it, at 31. `WERE` would start an unused expression, which is refused so that the
// filter isn't lost silently.
test.each([
  ['CREATE INDEX a ON b(x); CRAETE INDEX c ON b(y); CREATE INDEX d ON b(z)', "line 1:31 unexpected 'INDEX'"],
  ['CREATE INDEX i ON b(x) WERE y > 1', "line 1:23 unexpected 'WERE'"],
  ['CREATE PRIMARY INDEX p ON b(x)', "line 1:27 unexpected '('"],
  ['CREATE INDEX i ON b(§)', 'line 1:20'],
])('refuses %s', (text, message) => {
  expect(() => parseIndexesFromN1qlStatements(text)).toThrow(message);
});
