/*
 * Prints how much of the old and new model a delta holds after a schema, a table or a column gets
 * another name. Nothing is compared, so it serves for reading the output.
 */
import { test } from 'vitest';
import { readDelta } from '../../formats/delta/readDelta.ts';
import type { Model } from '../../model/model.ts';
import { modelOfDdl } from '../../testing/exampleDdl.ts';
import { compareModels } from '../../testing/writeAlter.ts';
/**
 * Replaces every quoted text that equals the name, whatever it names: "b" to "x" renames the table
 * s2.b and also the column b of s1.a.
 */
const rename = (model: Model, ...names: readonly (readonly [string, string])[]): Model =>
  JSON.parse(names.reduce((text, [from, to]) => text.replaceAll(`"${from}"`, `"${to}"`), JSON.stringify(model)));
test('probe', async () => {
  const old = await modelOfDdl(
    'CREATE SCHEMA s1; CREATE SCHEMA s2; CREATE TABLE s1.a (id int, b int, c int); CREATE TABLE s2.b (id int, d int);',
  );
  for (const names of [[['b', 'x']], [['s1', 's3']], [['a', 'e']]] as const) {
    const d = readDelta(compareModels(old, rename(old, ...names), 'id'));
    const show = (m: Model) =>
      JSON.stringify([
        m.buckets?.map((b) => b.name),
        m.collections?.map((c) => [c.collectionName, c.properties?.map((p) => p.name)]),
      ]);
    console.log('\n@@' + JSON.stringify(names), show(d.old), show(d.new));
  }
});
