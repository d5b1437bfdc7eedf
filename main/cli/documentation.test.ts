/*
 * Runs `gendoc` on models in one temporary folder and checks the documents, the pictures beside
 * them and the sentences printed on failure. The tests share the folder and the shop model, so
 * they write to documents with different names, as the pictures' folder is named after its
 * document. Markdown is written without a browser, and only the test about paper changes that
 * setting to get a PDF.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import { prepareModelContentForSave } from '../../formats/modelFile/writeModelFile.ts';
import { emptyLayout } from '../../model/layout.ts';
import { entity, field, modelOf } from '../../testing/documentModels.ts';
import { shopLayout as layout, shopModel as model } from '../../testing/exampleShop.ts';
import { runHere } from '../../testing/runHere.ts';
import { readPart } from '../pages/joinPdfs.ts';

const home = mkdtempSync(join(tmpdir(), 'gendoc-'));
writeFileSync(
  join(home, 'shop.json'),
  prepareModelContentForSave({ document: { model, layout }, target, applicationVersion: '0.1.0' }),
);
// Not a real picture: its three letters are enough to recognise the copy later.
writeFileSync(join(home, 'logo.png'), 'png');
// A folder with the name of a document, for the last of the failing cases below.
mkdirSync(join(home, 'folder.pdf'));

// No browser can be found.
process.env['QUORVELAN_BROWSER'] = 'none';
/**
 * The words are split at spaces, so no value may contain one. Level 3 leaves out the progress, so
 * that `said` can be compared as a whole.
 */
const gendoc = async (words: string) => {
  const { status, stdout, stderr } = await runHere(home, ['gendoc', '--logLevel=3', ...words.split(' ')]);
  return { status, said: stdout + stderr };
};

test('writes what is named, with the sections that are asked for', async () => {
  const choice = '--entities=sales:[orders] --views=[] --diagramViews=[] --no-diagram --relationships=false';
  // The document is named without an ending, which `--format` adds. Its brackets matter because
  // they would end a link's address in Markdown early, so they test how the pictures' addresses
  // are written.
  const run = await gendoc(
    `--model=shop --doc=out/shop(1) --format=MD ${choice} --jsonSchema --jsonData --properties=none --attribTree=none --logo=logo.png`,
  );
  const text = readFileSync(join(home, 'out/shop(1).md'), 'utf8');

  expect(run).toEqual({ status: 0, said: 'Documentation has been successfully generated.\n' });
  expect(text.match(/(?<=^#+ )1\..*/gm)).toEqual([
    '1. Databases',
    '1.1 Database sales',
    '1.1.1 Collection orders',
    ...['Tree Diagram', 'Fields', 'JSON Schema', 'JSON data', 'Target Script'].map(
      (part, index) => `1.1.1.${index + 1} orders ${part}`,
    ),
  ]);

  // Each address is decoded and opened relative to the document's folder, so a link that leads
  // nowhere fails here. The first four characters tell the logo from the drawings.
  const pictures = [...text.matchAll(/!\[(.*?)\]\((.*?)\)/g)].map(([, title, address = '']) => [
    title,
    readFileSync(join(home, 'out', decodeURIComponent(address)), 'utf8').slice(0, 4),
  ]);
  expect(pictures).toEqual([
    ['', 'png'],
    ['orders', '<svg'],
    ['Model Definitions', '<svg'],
  ]);
}, 60_000);

test('a container comes with its views, and with no others', async () => {
  // The view belongs to `sales`. Diagrams are switched off, so its name can't get into the text
  // through one of them.
  for (const [name, hasView] of [
    ['sales', true],
    ['archive', false],
  ] as const) {
    await gendoc(`--model=shop --doc=${name}.md --entities=${name} --diagramViews=[] --no-diagram`);
    expect(readFileSync(join(home, `${name}.md`), 'utf8').includes('View openOrders')).toBe(hasView);
  }
}, 60_000);

test('the pictures of the last document go with it, and what somebody else has put beside them stays', async () => {
  // Each call writes the same document again and returns what its folder of pictures then holds.
  const write = async (choice: string) => {
    await gendoc(`--model=shop --doc=sent.md --relationships=false ${choice}`);
    return readdirSync(join(home, 'sent pictures')).toSorted();
  };
  // The logo comes first and takes number 1, and six drawings follow as 2 to 7.
  expect(await write('--logo=logo.png')).toEqual(['image-1.png', ...[2, 3, 4, 5, 6, 7].map((n) => `image-${n}.svg`)]);
  // Two of these names look like those of generated pictures, but differ from the seven above in
  // ending or number.
  for (const name of ['image-1.gif', 'image-9.svg', 'notes.txt'])
    writeFileSync(join(home, 'sent pictures', name), '<svg>');
  // Without a logo the drawings start at 1. Three are written, image-1.png and the drawings 4 to 7
  // are gone, and the three added files remain, which makes six names.
  const left = await write('--entities=sales:[orders] --views=[] --diagramViews=[] --no-diagram');
  expect(left).toEqual(['image-1.gif', 'image-1.svg', 'image-2.svg', 'image-3.svg', 'image-9.svg', 'notes.txt']);
}, 60_000);

test('on paper, headings stay with what comes first below them', async () => {
  const describe = (name: string, fieldCount: number, length: number) => {
    const fields = Array.from({ length: fieldCount }, (_, place) => field(`f${place}`, 'string'));
    return entity(name, fields, { description: 'Of what it holds. '.repeat(length) });
  };
  // The number of fields runs from 1 to 8 and starts over: t0 has 1, t7 has 8, t8 has 1 again.
  // With such different heights, the tables begin at many places on a page, also near its end.
  const tables = Array.from({ length: 20 }, (_, count) => describe(`t${count}`, 1 + (count % 8), 20));
  // Its description and its tree need a page each.
  const tall = describe('tall', 27, 100);
  const text = prepareModelContentForSave({
    document: { model: modelOf([...tables, tall]), layout: emptyLayout },
    target,
    applicationVersion: '0.1.0',
  });
  writeFileSync(join(home, 'paper.json'), text);
  // The PDF is made with a browser, so the setting from the top of the file can't stay for this
  // run.
  vi.stubEnv('QUORVELAN_BROWSER', '');
  expect(await gendoc('--model=paper --doc=paper.pdf --no-diagram --attribTree=all --properties=none')).toMatchObject({
    status: 0,
  });
  const { places } = readPart(readFileSync(join(home, 'paper.pdf')));
  const pagesOf = (anchorOf: (count: number) => string) =>
    tables.map((_, count) => places.get(anchorOf(count))?.page ?? 'none');
  // A table's own anchor and that of its first part have to be on the same page: `t0` goes with
  // `section.1.1.1.1`, `t19` with `section.1.1.20.1`.
  expect(pagesOf((count) => `section.1.1.${count + 1}.1`)).toEqual(pagesOf((count) => `t${count}`));
  // After twenty tables, `tall` is number 21. If it starts on page 9, its tree and its fields both
  // have to start on page 10.
  const [own = 0, tree, fields] = ['tall', 'section.1.1.21.1', 'section.1.1.21.2'].map((id) => places.get(id)?.page);
  expect([tree, fields]).toEqual([own + 1, own + 1]);
}, 60_000);

// Left out on Windows, where creating symbolic links can need special rights.
test.skipIf(process.platform === 'win32')(
  'the pictures beside a document never go through a link that was there',
  async () => {
    const write = (name: string) =>
      gendoc(`--model=shop --doc=${name}.md --entities=sales:[orders] --no-diagram --relationships=false`);
    mkdirSync(join(home, 'mine'));
    writeFileSync(join(home, 'mine/image-1.svg'), 'mine');
    mkdirSync(join(home, 'file pictures'));
    // Two kinds of links are prepared: one in place of a single picture, and one in place of the
    // whole folder of pictures.
    symlinkSync(join(home, 'mine/image-1.svg'), join(home, 'file pictures/image-1.svg'));
    symlinkSync(join(home, 'mine'), join(home, 'folder pictures'));

    expect(await write('file')).toMatchObject({ status: 0 });
    // The link itself was replaced by a real picture. A linked folder, in contrast, makes the run
    // fail, and the last line shows that neither run wrote through to the file behind.
    expect(readFileSync(join(home, 'file pictures/image-1.svg'), 'utf8')).toContain('<svg');
    expect(await write('folder')).toEqual({ status: 1, said: expect.stringContaining('is in the way') });
    expect(readFileSync(join(home, 'mine/image-1.svg'), 'utf8')).toBe('mine');
  },
  60_000,
);

test.skipIf(process.platform === 'win32')(
  'a link is followed where its name was typed, and not where the ending was added',
  async () => {
    // Both documents exist beforehand as links to a text file of their own, so only the way they
    // are named in the command differs.
    for (const name of ['typed', 'added']) {
      writeFileSync(join(home, `${name}.txt`), 'mine');
      symlinkSync(join(home, `${name}.txt`), join(home, `${name}.md`));
    }
    const choice = '--entities=sales:[orders] --no-diagram --relationships=false';
    await gendoc(`--model=shop --doc=typed.md ${choice}`);
    await gendoc(`--model=shop --doc=added --format=md ${choice}`);
    const read = (name: string) => readFileSync(join(home, name), 'utf8').includes('orders');
    // `typed.md` was named in full, so its text file received the document. For `added` the ending
    // came from `--format`, so the link was replaced and its text file still says `mine`.
    expect(['typed.md', 'typed.txt', 'added.md', 'added.txt'].map(read)).toEqual([true, true, true, false]);
  },
  60_000,
);

// Each row has the words of a command and a part of what it prints. The last one also shows that
// the reason is followed by a closing sentence about the documentation.
test.each([
  ['--model=none --doc=a', 'There is no model at'],
  ['--model=shop --doc=a --logo=none.png', "--logo param doesn't contain path to an existing file"],
  ['--model=shop --doc=a --diagramViews=[summary]', 'Not in the model: summary'],
  ['--model=shop --doc=folder.pdf', 'is a folder. Choose the name of a file.\nDocumentation has not been generated.'],
])(
  '%s fails with a sentence',
  async (words, sentence) => {
    expect(await gendoc(words)).toEqual({ status: 1, said: expect.stringContaining(sentence) });
  },
  60_000,
);
