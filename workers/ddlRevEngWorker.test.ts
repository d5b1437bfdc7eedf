/*
 * Runs the worker under its name and sends two scripts through one connection: a valid one, and
 * one that must be rejected with the place of the mistake.
 */
import { expect, test } from 'vitest';
import type {} from '../common/channels/ddl.ts';
import { withWorker } from '../main/processes/startWorker.ts';

test('the worker answers what a script defines, or where it is wrong', async () => {
  await withWorker({ name: 'ddlRevEngWorker' }, async (worker) => {
    const request = { ddl: 'CREATE TABLE t (a int);', typeOfDb: 'postgres', defaultSchemaName: 'public' };
    expect(await worker.request('ddl:parse', request)).toMatchObject({
      tableList: [{ schemaName: 'public', tableName: 't', tableContent: { rows: [{ name: 'a', type: 'integer' }] } }],
    });
    // Lines count from 1 but columns from 0: in `CREATE TABLE t a;` the stray `a` is at column 15.
    await expect(worker.request('ddl:parse', { ...request, ddl: 'CREATE TABLE t a;' })).rejects.toMatchObject({
      line: 1,
      column: 15,
      notParsedText: 'CREATE TABLE t a',
    });
  });
});
