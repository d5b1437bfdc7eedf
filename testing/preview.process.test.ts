import { mkdtemp, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { prepareModelContentForSave } from '../formats/modelFile/writeModelFile.ts';
import { openSettings } from '../main/settings/settings.ts';
import { mainWindowId, openApplication } from '../main/window/openApplication.ts';
import { emptyLayout } from '../model/layout.ts';
import { modelOfSchema } from './exampleSchemas.ts';
import { createPerson } from './person.ts';

test('a person sees fake data, edits the schema, and is told where a text is wrong', { timeout: 120_000 }, async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quorvelan-preview-'));
  const save = async (title: string, fakerFunction: string) => {
    const { target, model } = modelOfSchema({ title, properties: { nick: { type: 'string', fakerFunction } } });
    const document = { model, layout: emptyLayout };
    const path = join(folder, `${crypto.randomUUID()}.json`);
    await writeFile(path, prepareModelContentForSave({ document, target, applicationVersion: '6.3.0' }));
    return path;
  };
  const modelToOpen = await save('people', 'faker.left = "made" + "up"');
  const settings = openSettings(join(folder, 'settings'));
  const application = await openApplication({
    isHidden: true,
    isMeasured: true,
    settings,
    modelToOpen,
    onClose: () => {},
  });
  onTestFinished(() => application.close());
  const { driver } = (await application.windows.whenConnected(mainWindowId)).page!;
  await driver.setViewport({ width: 1600, height: 1000 });
  const { click, type, getDocument } = createPerson(driver);
  const read = (text: string) => driver.waitForSelector(`.preview ::-p-text(${text})`);
  const typeOver = async (word: string, text: string) => {
    let box = await (await read(word))!.boundingBox();
    // The text may just have been written anew.
    while (!box) box = await (await read(word))!.boundingBox();
    const { x, y, width, height } = box;
    await driver.mouse.click(x + width / 2, y + height / 2, { count: 2 });
    await type(text);
  };

  await (await driver.waitForSelector('[role=treeitem] ::-p-text(people)'))!.click({ count: 2 });
  await click('JSON/YAML Preview');
  await read('madeup');
  await driver.select('select[aria-label=Compliance]', 'full');
  await read('fakerFunction');

  await typeOver('nick', 'alias');
  await expect.poll(async () => (await getDocument()).model.collections![0]!.properties![0]!.name).toBe('alias');
  const edited = await getDocument();

  await typeOver('string', 'text');
  await read('this target has no such type');
  expect(await getDocument()).toEqual(edited);
  await click('Discard edit');
  await read('string');

  // What a function has done to the library doesn't reach the next model.
  const next = await save('guests', 'faker.left ?? "un" + "touched"');
  await driver.evaluate((path) => void measuring!.store.dispatch(measuring!.operations.openProject({ path })), next);
  await click('Open without saving');
  await (await driver.waitForSelector('[role=treeitem] ::-p-text(guests)'))!.click({ count: 2 });
  await click('JSON/YAML Preview');
  await read('untouched');
});
