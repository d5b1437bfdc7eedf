/*
 * Reads files from an S3 storage into models with `revengcloud`, then sends one of these models to
 * a schema registry with `forweng`. Both servers are started by the test itself. The steps build
 * on each other: `m.json`, written by an early run, is what the registry gets later, and a last
 * run replaces it. Runs that should fail are checked by the output that `run` attaches to its
 * error.
 */
import { existsSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { cloudTypes } from '../../config/connections/cloudConnections.ts';
import type { Model } from '../../model/model.ts';
import { runHere } from '../../testing/runHere.ts';
import { cloud, startS3 } from '../../testing/servers/storageServers.ts';
import { startTableServer } from '../../testing/servers/tableServer.ts';

test('files beyond the first portion are found, a missing one is a failure, and the model goes to a registry', async () => {
  // S3 lists at most 1000 keys at a time, in the order of their names. Digits come before letters,
  // so these fillers take up the whole first portion and push the files that matter into the next
  // one.
  const fillers = Array.from({ length: 1000 }, (_, number) => [`in/${number}.txt`, 'x']);
  // `await using` stops the server when the test ends, even if an expectation fails.
  await using s3 = await startS3({
    ...Object.fromEntries(fillers),
    'in/orders.json': '{"total": 1}',
    'in/cut.json': '{"total": ',
    'in/crm/leads.ndjson': '{"name": "Ann"}\n{"age": 3}',
  });
  await using registry = await startTableServer({
    'POST /subjects/orders/versions': { id: 1 },
    'POST /subjects/leads/versions': { id: 2 },
  });
  const home = mkdtempSync(join(tmpdir(), 'revengcloud-'));
  const run = async (line: string) => {
    const ended = await runHere(home, line.split(' '));
    // The status and output are put onto the error, so that `rejects.toMatchObject` can look into
    // stderr and stdout.
    if (ended.status !== 0) throw Object.assign(new Error(`This fails: ${line}`), ended);
    return ended;
  };
  const read = (names: string) =>
    run(
      `revengcloud --target JSON --model m.json --path ${s3.connection.path}/in --accesskeyid S3RVER --secretaccesskey S3RVER --islineageenabled --selectedobjects [${names}]`,
    );

  await expect(read('orders.json,gone.json')).rejects.toMatchObject({ stderr: expect.stringMatching(/: gone\.json/) });
  // One missing name stops the whole import, although `orders.json` was there to be read.
  expect(existsSync(join(home, 'm.json'))).toBe(false);

  expect((await read('orders.json,crm/leads.ndjson')).stdout).toContain('Model saved.');
  // Nothing is selected here, so the broken `cut.json` and the folder `crm` are just told on
  // stderr, and the run succeeds.
  const { stderr } = await run(
    `revengcloud --target JSON --model all.json --path ${s3.connection.path}/in --accesskeyid S3RVER --secretaccesskey S3RVER`,
  );
  expect(stderr).toMatch(/Folders are not read.*: crm[^]*cut\.json, line/);
  const text = readFileSync(join(home, 'm.json'), 'utf8');
  const { collections = [] } = JSON.parse(text) as Model;
  // Sorted, as the order of the collections is not what is tested.
  expect(collections.map(({ collectionName }) => collectionName).toSorted()).toEqual(['leads', 'orders']);
  expect(text).toContain('"files/in/crm/leads.ndjson, files/in/orders.json"');

  writeFileSync(join(home, 's3.json'), JSON.stringify({ ...s3.connection, path: `${s3.connection.path}/in` }));
  // The typed `--path` has to win over the one in `s3.json`: `in/crm` holds one file, hence one
  // collection.
  await run(`revengcloud --target JSON --model crm.json --connectFile s3.json --path ${s3.connection.path}/in/crm`);
  expect(JSON.parse(readFileSync(join(home, 'crm.json'), 'utf8')).collections).toHaveLength(1);

  writeFileSync(join(home, 'c.json'), JSON.stringify(cloud(cloudTypes.confluent, registry.origin)));
  await run('forweng --model m.json --connectFile c.json');
  const sent = registry.requests.find(({ line }) => line.includes('orders'));
  // Parsed twice, because the registry takes the schema as a JSON string within the JSON body.
  expect(JSON.parse(JSON.parse(sent?.body ?? '').schema)).toMatchObject({ properties: { total: {} } });

  // What was named has to come, and what else was named comes all the same.
  await expect(read('orders.json,cut.json')).rejects.toMatchObject({
    stdout: expect.stringContaining('Model saved.'),
    stderr: expect.stringContaining('cut.json, line 1'),
  });
  // The failed run has still replaced the earlier model, which named two files here.
  expect(readFileSync(join(home, 'm.json'), 'utf8')).toContain('"files/in/orders.json"');
}, 180_000);
