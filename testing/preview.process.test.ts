/*
 * Follows a person through the preview of a schema in a real window: fake data from a function in
 * the model, edits in the schema text, a refused edit, and a second project opened in the same
 * window. The second one shows whether the first function's change to the library has leaked.
 */
import { mkdtemp, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { prepareModelContentForSave } from '../formats/modelFile/writeModelFile.ts';
import { emptyLayout } from '../model/layout.ts';
import { modelOfSchema } from './exampleSchemas.ts';
import { openWindowOn } from './openWindowOn.ts';
import { markWord } from './schemaText.ts';

test('a person sees fake data, edits the schema, and is told where a text is wrong', { timeout: 120_000 }, async () => {
  const describe = (title: string, fakerFunction: string) =>
    modelOfSchema({ title, properties: { nick: { type: 'string', fakerFunction } } });
  // Returns madeup and also leaves it on the library. The word is split in two, so that the
  // preview can show it whole only by running the function, not by showing its text.
  const { target, model } = describe('people', 'faker.left = "made" + "up"');
  const { page: driver, person, close } = await openWindowOn({ model, layout: emptyLayout }, target);
  onTestFinished(close);
  const { click, type, getDocument } = person;
  const read = (text: string) => driver.waitForSelector(`.preview ::-p-text(${text})`);
  // Typing replaces the marked word.
  const typeOver = async (word: string, text: string) => {
    await markWord(driver, word);
    await type(text);
  };

  await (await driver.waitForSelector('[role=treeitem] ::-p-text(people)'))!.click({ count: 2 });
  await click('JSON/YAML Preview');
  await read('madeup');
  await driver.select('select[aria-label=Compliance]', 'full');
  await read('fakerFunction');

  await typeOver('nick', 'alias');
  await expect.poll(async () => (await getDocument()).model.collections![0]!.properties![0]!.name).toBe('alias');
  // Taken after the rename has arrived, as the state that a refused edit must leave alone.
  const edited = await getDocument();

  await typeOver('string', 'text');
  await read('this target has no such type');
  expect(await getDocument()).toEqual(edited);
  // Brings back the schema of the document, where the type is still string.
  await click('Discard edit');
  await read('string');

  // What a function has done to the library doesn't reach the next model.
  const next = join(await mkdtemp(join(tmpdir(), 'quorvelan-preview-')), 'guests.json');
  // The sum is worked out before the ?? operator. The result is untouched if left was never set,
  // and madeup if the first model's change is still there.
  const document = { model: describe('guests', 'faker.left ?? "un" + "touched"').model, layout: emptyLayout };
  await writeFile(next, prepareModelContentForSave({ document, target, applicationVersion: '6.3.0' }));
  // With void, evaluate gets no promise to wait for. Opening may not end before the question is
  // answered, which the next click does.
  await driver.evaluate((path) => void measuring!.store.dispatch(measuring!.operations.openProject({ path })), next);
  await click('Open without saving');
  await (await driver.waitForSelector('[role=treeitem] ::-p-text(guests)'))!.click({ count: 2 });
  await click('JSON/YAML Preview');
  await read('untouched');
});
