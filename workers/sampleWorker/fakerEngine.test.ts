/*
 * Checks fake data in two ways: directly through `evaluateFakes`, and through the sample documents
 * and findings that are made with it. The functions run in the real interpreter, so the cases with
 * endless code take as long as its time limit.
 */
import { expect, test } from 'vitest';
import { toJsonText } from '../../formats/jsonSchema/texts.ts';
import { validateFakerFunctions } from '../../formats/samples/fakeData.ts';
import { getSampleDocument } from '../../formats/samples/sampleDocument.ts';
import { modelOfSchema } from '../../testing/exampleSchemas.ts';
import { evaluateFakes } from './fakerEngine.ts';

const text = { type: 'string' };
/**
 * Builds a model with one text field for each function, named by its place: the first is `f0`.
 */
const faking = (...codes: readonly string[]) => {
  const fields = codes.map((fakerFunction, place) => [`f${place}`, { ...text, fakerFunction }]);
  return { ...modelOfSchema({ properties: Object.fromEntries(fields) }), evaluateFakes };
};

test('fake data comes in the chosen language, and a function that fails leaves the ordinary value', async () => {
  const request = {
    ...faking('faker.getMetadata().code', 'const a = 1; return `n${a}`;', 'none()'),
    fakerLocalization: 'de',
  };

  expect(await getSampleDocument(request)).toEqual({ f0: 'de', f1: 'n1', f2: 'Lorem' });
  expect(await validateFakerFunctions(request)).toMatchObject([{ title: 'Fake data generation error', label: 'f2' }]);
});

test('fake data reaches nothing of the machine, and is stopped', async () => {
  const escapes = [
    'process.pid',
    'require("node:fs")',
    'fetch("http://localhost")',
    'faker.constructor.constructor("return process")()',
  ];
  // The locale isn't a plain word, so `en` is used instead. Two functions are stopped, one fewer
  // than the limit of three, so `1 + 1` still runs, in a new interpreter.
  const answers = await evaluateFakes({
    fakerLocalization: '../index',
    fakerFunctions: [...escapes, 'while (true);', '[].reverse.call({ length: 2 ** 50 })', '1 + 1'],
  });

  expect(answers).toEqual([
    ...escapes.map(() => ({ error: expect.stringContaining('is not defined') })),
    { error: expect.stringContaining('stopped') },
    { error: expect.stringContaining('stopped') },
    { value: '2' },
  ]);
});

test.each([
  ['many long values', Array(50).fill('"x".repeat(900_000)')],
  ['a deep and wide one', ['Array(200).fill().reduce((inner) => [inner], Array(20_000).fill(1))']],
])('fake data stays of a size to look at: %s', async (_name, codes) => {
  // Each long value has 900,002 letters with its quotes, so the sixth passes the total of five
  // million and later ones aren't run. In the nested array, about 800 spaces before each of 20,000
  // entries exceed the limit for one value.
  expect(toJsonText(await getSampleDocument(faking(...codes))).length).toBeLessThan(7_000_000);
});

test.each([
  ['({ f0: "made up" })', { f0: 'made up', f1: 'Lorem' }, 0],
  ['({ f0: 5 })', { f0: 'Lorem', f1: 'Lorem' }, 1],
])('fake data of a whole entity counts if it fits: %s', async (fakerFunction, document, findings) => {
  // Only `f1` is required, yet a number for `f0` rejects the whole made-up record, and both fields
  // get ordinary values.
  const schema = { fakerFunction, properties: { f0: text, f1: text }, required: ['f1'] };
  const request = { ...modelOfSchema(schema), evaluateFakes };

  expect(await getSampleDocument(request)).toEqual(document);
  expect(await validateFakerFunctions(request)).toHaveLength(findings);
});
