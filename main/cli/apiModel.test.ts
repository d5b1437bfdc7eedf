/*
 * Runs the commands that make and refresh API models and reads back the files they leave. The
 * tests share one temporary folder: the template is written once while the file loads, and a test
 * that depends on what a source holds writes that source itself first. Outputs that must start
 * fresh have names of their own, because a run over an existing target builds on what is there.
 */
import { mkdtempSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { installApiPlugin } from '../../testing/apiPlugin.ts';
import { runHere } from '../../testing/runHere.ts';

const home = mkdtempSync(join(tmpdir(), 'api-'));
installApiPlugin(home);
// The folder links to itself, so a file has a second path: `here/template.json` is
// `template.json`. Windows lets junctions be made without special rights; other systems ignore the
// type.
symlinkSync(home, join(home, 'here'), 'junction');

/**
 * Arguments are parted by `|` because some hold spaces: `--targetmodelformat=tiny api` must arrive
 * as one.
 */
const run = (line: string) => runHere(home, line.split('|'));
const read = (name: string) => JSON.parse(readFileSync(join(home, name), 'utf8'));
/**
 * `content` is spread last and so can override the defaults. With `{}` the model has no
 * collections, which is how a source loses its entities.
 */
const write = (name: string, appTarget: string, content: object) =>
  writeFileSync(
    join(home, name),
    JSON.stringify({
      GUID: 'modelId',
      modelName: name,
      appTarget,
      dbVendor: appTarget,
      persistenceSchemaVersion: 1,
      ...content,
    }),
  );

/**
 * Ids come from the collection names, whatever `field` is, so going from `no` to `number` renames
 * `orderField` instead of replacing it.
 */
const writeShop = (field: string) =>
  write('shop.json', 'MONGODB', {
    collections: ['order', 'buyer'].map((name) => ({
      GUID: name,
      collectionName: name,
      properties: [{ GUID: `${name}Field`, name: field, type: 'string' }],
    })),
    relationships: [
      {
        GUID: 'buys',
        name: 'buys',
        parentCollection: 'buyer',
        parentField: [['buyer', 'buyerField']],
        childCollection: 'order',
        childField: [['order', 'orderField']],
      },
    ],
  });
/**
 * The ids in the path must match the GUIDs of the model, the definitions block and the schema,
 * here `modelId`, `block` and `Answer`.
 */
const referTo = (ref: string, name: string) => ({
  GUID: `to${ref}${name}`,
  type: 'reference',
  name,
  ref,
  refType: 'model',
  $ref: `#model/definitions/${ref}`,
  refIdPath: ['modelId', 'block', ref],
});
// References chain down from the request: the body is `Answer`, its `page` is `EntityPage`, and
// that refers to `Entity`. The placeholder occurs in several spellings: for `order`, `/Entities`
// becomes `/order` and `entityOrENTITY` becomes `orderOrorder`. `Answer` doesn't contain it, so
// its copy is called `order_Answer`, which keeps it apart from `buyer_Answer`.
write('template.json', 'TINYAPI', {
  buckets: [{ GUID: 'path', name: '/Entities', collectionIds: ['get'] }],
  collections: [{ GUID: 'get', collectionName: 'get', bucketId: 'path', properties: [referTo('Answer', 'body')] }],
  definitions: {
    GUID: 'block',
    type: 'definitions',
    properties: [
      { GUID: 'Entity', name: 'Entity', type: 'document', properties: [] },
      { GUID: 'EntityPage', name: 'EntityPage', type: 'document', properties: [referTo('Entity', 'entityOrENTITY')] },
      { GUID: 'Answer', name: 'Answer', type: 'document', properties: [referTo('EntityPage', 'page')] },
    ],
  },
});
const forwengapi = 'forwengapi|--sourcemodel=shop.json|--targetmodelformat=tiny api|--targetmodel=api.qzv.json';

test('a template gives each entity its paths and schemas', { timeout: 120_000 }, async () => {
  writeShop('no');
  const done = await run(`${forwengapi}|--apitemplate=template.json|--apidocfile=doc.json`);
  expect(done).toMatchObject({ status: 0, stdout: expect.stringContaining('API model successfully generated.') });
  expect(read('doc.json')).toEqual({
    paths: {
      '/order': [{ body: '#model/definitions/order_Answer' }],
      '/buyer': [{ body: '#model/definitions/buyer_Answer' }],
    },
    schemas: {
      orderPage: ['orderOrorder'],
      buyerPage: ['buyerOrbuyer'],
      order_Answer: ['page'],
      buyer_Answer: ['page'],
      order: ['no'],
      buyer: ['no'],
    },
  });
});

// The target is checked before the source is opened, so this test needs no shop of its own. All
// plugins have to be loaded for the message, or Tiny API would be missing from it.
test('whoever names a target without APIs hears which have them', async () => {
  const { stderr } = await run('forwengapi|--sourcemodel=shop.json|--targetmodelformat=MONGODB|--targetmodel=api');
  expect(stderr).toContain('Possible values: Tiny API');
});

// `shop` stands for `shop.json`, and `here/template.json` leads back to the template. In the last
// pair neither file exists yet, so the two paths must be recognised as one by following the link
// and filling in the extension.
test.each([
  ['--targetmodel=shop', 'needs a file other than'],
  ['--targetmodel=here/template.json', 'needs a file other than'],
  ['--targetmodel=api|--apidocfile=template.json', 'would replace'],
  ['--targetmodel=fresh|--apidocfile=here/fresh.json', 'would replace'],
])('%s replaces nothing that the command reads or writes', { timeout: 120_000 }, async (outputs, refusal) => {
  writeShop('no');
  const before = [read('shop.json'), read('template.json')];
  const inputs = '--sourcemodel=shop.json|--targetmodelformat=tiny api|--apitemplate=template.json';

  expect((await run(`forwengapi|${inputs}|${outputs}`)).stderr).toContain(refusal);
  expect([read('shop.json'), read('template.json')]).toEqual(before);
});

test(
  "a template may be the target's own document, and relationships join the schemas",
  { timeout: 120_000 },
  async () => {
    writeShop('no');
    writeFileSync(join(home, 'template.words'), '/entities get');
    const make = forwengapi.replace('api.qzv.json', 'words.qzv.json');
    expect(await run(`${make}|--apitemplate=template.words|--keepexternal`)).toMatchObject({
      status: 0,
      stderr: '',
    });

    const { GUID, buckets, definitions, externalDefinitions, relationships } = read('words.qzv.json');
    const [order] = definitions.properties;
    const [content] = externalDefinitions.properties;
    expect(buckets).toMatchObject([{ name: '/order' }, { name: '/buyer' }]);
    // In the shop, `buys` ends at `orderField`. With `--keepexternal` that field lies in an
    // external definition, so the path goes from the model through the definitions block and the
    // `order` schema to the external content and its field.
    expect(relationships).toMatchObject([
      { name: 'buys', childField: [[GUID, definitions.GUID, order.GUID, content.GUID, content.properties[0].GUID]] },
    ]);
  },
);

test('schemas that stay external follow their model by command', { timeout: 120_000 }, async () => {
  writeShop('no');
  // The dot matters: `replace` changes the first match, and a plain `api` would hit the command's
  // own name.
  expect(
    (await run(`${forwengapi.replace('api.', 'external.')}|--keepexternal|--selectedobjects=[order]`)).status,
  ).toBe(0);
  writeShop('number');
  expect((await run('extrefupdate|--model=external.qzv.json')).stdout).toContain('Model updated successfully.');
  const followed = [{ link: 'shop.json', properties: [{ name: 'number' }] }];
  expect(read('external.qzv.json').externalDefinitions.properties).toMatchObject(followed);

  // The source still exists but has lost `order`. The command must fail, name the entity, and
  // leave the fields from the last update in place.
  write('shop.json', 'MONGODB', {});
  expect(await run('extrefupdate|--model=external.qzv.json')).toMatchObject({
    status: 1,
    stderr: expect.stringContaining('#/order'),
  });
  expect(read('external.qzv.json').externalDefinitions.properties).toMatchObject(followed);
});

test("a file in the target's own format is read by its plugin", { timeout: 120_000 }, async () => {
  writeFileSync(join(home, 'list.words'), 'one two');
  const definition = {
    GUID: 'words',
    name: 'words',
    type: 'document',
    link: 'list.words',
    fieldRelativePath: '#/words',
  };
  write('own.json', 'TINYAPI', { externalDefinitions: { GUID: 'files', properties: [definition] } });

  expect(await run('extrefupdate|--model=own.json')).toMatchObject({ status: 0, stderr: '' });
  expect(read('own.json').externalDefinitions.properties[0].properties).toMatchObject([
    { name: 'one' },
    { name: 'two' },
  ]);
});

test('derived from a polyglot model, its schemas are the entities of that', { timeout: 120_000 }, async () => {
  const properties = [{ GUID: 'no', name: 'no', type: 'string', childType: 'varchar' }];
  write('polyglot.json', 'Vodaravo', { collections: [{ GUID: 'orders', collectionName: 'order', properties }] });
  const derive = 'polyglotderive|--target=tiny api|--polyglotmodels=polyglot|--targetmodel=derived.json';
  expect((await run(`${derive}|--apitemplate=derived.json`)).stderr).toContain('needs a file other than');

  expect(await run(`${derive}|--pathtype=relative|--apitemplate=template.json`)).toMatchObject({
    status: 0,
    stderr: '',
  });
  expect(read('derived.json')).toMatchObject({
    buckets: [{ name: '/order' }],
    definitions: {
      properties: [{ name: 'orderPage' }, { name: 'order_Answer' }, { name: 'order', refType: 'external' }],
    },
    externalDefinitions: { properties: [{ link: 'polyglot.json', properties: [{ name: 'no', type: 'string' }] }] },
  });

  // The id `orders` stays while its field is renamed, and `buyer` is new. Deriving again puts what
  // `buyer` needs behind what `order` has; the field's new name is looked at after
  // `polyglotupdate`.
  const order = { GUID: 'orders', collectionName: 'order', properties: [{ ...properties[0], name: 'number' }] };
  write('polyglot.json', 'Vodaravo', { collections: [order, { GUID: 'buyers', collectionName: 'buyer' }] });
  expect(await run(`${derive}|--pathtype=relative|--apitemplate=template.json`)).toMatchObject({
    status: 0,
    stderr: '',
  });
  expect((await run('polyglotupdate|--model=derived.json')).status).toBe(0);
  expect(read('derived.json')).toMatchObject({
    buckets: [{ name: '/order' }, { name: '/buyer' }],
    definitions: {
      properties: ['orderPage', 'order_Answer', 'order', 'buyerPage', 'buyer_Answer', 'buyer'].map((name) => ({
        name,
      })),
    },
    externalDefinitions: { properties: [{ properties: [{ name: 'number' }] }, { name: 'buyer' }] },
  });
});

test.each(['', '|--keepexternal'])('what people have written and deleted outlasts the next run%s', async (kind) => {
  // Each kind has its own file, `growing0.json` or `growing15.json`, so the second doesn't
  // continue the model of the first.
  const file = `growing${kind.length}.json`;
  const make = `forwengapi|--sourcemodel=source.json|--targetmodelformat=tiny api|--targetmodel=${file}${kind}`;
  const fill = `${make}|--apitemplate=template.json`;
  // Ids are built from names, such as `order.no`, so what keeps its name between two calls counts
  // as the same thing.
  const writeSource = (tables: Readonly<Record<string, readonly string[]>>) =>
    write('source.json', 'MONGODB', {
      isLineageEnabled: true,
      collections: Object.entries(tables).map(([name, fields]) => ({
        GUID: name,
        collectionName: name,
        properties: fields.map((each) => ({ GUID: `${name}.${each}`, name: each, type: 'string' })),
      })),
    });
  // Gives a line for each path and schema: name, plain fields, description. External definitions
  // are searched first, because with `--keepexternal` the schema of that name is a reference and
  // the fields lie there. Fields that are references are left out, so `orderPage` stands alone.
  const outline = () => {
    const { definitions, externalDefinitions, buckets } = read(file);
    const schemas = [...externalDefinitions.properties, ...definitions.properties];
    return [...buckets, ...definitions.properties].map(({ name, description }) => {
      const fields = schemas.find((each) => each.name === name)?.properties ?? [];
      const names = fields.flatMap((each: { readonly name: string; readonly ref?: string }) =>
        each.ref ? [] : each.name,
      );
      return [name, ...names, description].filter(Boolean).join(' ');
    });
  };

  writeSource({ order: ['no', 'note', 'pin'], old: ['no'], login: ['key'] });
  expect(await run(fill)).toMatchObject({ status: 0, stderr: '' });
  const made = read(file);
  // A repeated run must change nothing, and another target must get the same ids: they follow from
  // the inputs and aren't drawn at random.
  expect((await run(fill)).status).toBe(0);
  expect(read(file)).toEqual(made);
  expect((await run(fill.replace(file, `other-${file}`))).status).toBe(0);
  const listIds = ({ buckets, collections, definitions }: ReturnType<typeof read>) =>
    [...buckets, ...collections, ...definitions.properties].map(({ GUID }) => GUID);
  expect(listIds(read(`other-${file}`))).toEqual(listIds(made));

  const [path] = made.buckets;
  path.description = 'ours';
  const remove = (holder: { properties?: readonly { readonly name: string }[] }, name: string): void => {
    holder.properties = holder.properties?.filter((each) => each.name !== name);
  };
  // The exact name is removed, so `/login`, `loginPage` and `login_Answer` stay. The source still
  // has `login`, and the next run mustn't bring the schema back.
  for (const block of [made.definitions, made.externalDefinitions]) remove(block, 'login');
  if (!kind) for (const each of made.definitions.properties) remove(each, 'pin');
  made.definitions.properties.push({ GUID: 'own', name: 'Entity', type: 'document', properties: [] });
  writeFileSync(join(home, file), JSON.stringify(made));
  writeSource({ order: ['no', 'total', 'pin'], buyer: ['name'], login: ['key'] });
  if (kind) expect((await run(`extrefupdate|--model=${file}`)).stderr).toContain('source.json: buyer');
  expect((await run(fill)).stderr).toMatch(/^Warning: Gone from the source.*: old(, order.note)?$/m);
  // Runs the other kind over the same target. The message ends with `order, buyer`, the schemas
  // that the source and the model still share, and the outline below shows that neither was lost
  // or doubled.
  expect((await run(kind ? make.replace(kind, '') : `${make}|--keepexternal`)).stderr).toMatch(/: order, buyer$/m);
  const { sources, definitions } = read(file);
  expect(sources[0]).toMatchObject({ lineageSourceType: 'API generation' });
  const buyer = definitions.properties.at(-1);
  for (const item of [buyer, ...(buyer.properties ?? [])])
    expect(item.sources).toMatchObject([{ lineageSourceGUID: sources[0].GUID, lineageSrcEntityBusName: 'buyer' }]);
  // What is new stands at the end of its list, and `old` stays although its source is gone. In the
  // plain kind `note` is kept and the deleted `pin` stays away; with `--keepexternal` the fields
  // follow the source, so `note` goes and `pin` remains. The person's own `Entity` isn't taken for
  // the placeholder.
  expect(outline()).toEqual([
    '/order ours',
    '/old',
    '/login',
    '/buyer',
    'orderPage',
    'oldPage',
    'loginPage',
    'order_Answer',
    'old_Answer',
    'login_Answer',
    kind ? 'order no total pin' : 'order no note total',
    'old no',
    'Entity',
    'buyerPage',
    'buyer_Answer',
    'buyer name',
  ]);
});
