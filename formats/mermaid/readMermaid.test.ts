/*
 * Runs the reader of ER diagrams on short texts and compares the parts and warnings that come out.
 * Most checks go through outlineParts, which gives one line of text for an entity or a
 * relationship, such as "B.a_id -> A.id (0..n)". The first tests cover a diagram with a bit of
 * everything and keys over several fields, the table in the middle covers how a relationship gets
 * its fields, and the last ones cover refused texts and the sizes of types. The target matters
 * throughout, because it decides which types and keys the parts can have.
 */
import { expect, test } from 'vitest';
import { jsonTarget, polyglotTarget } from '../../config/builtInTargets.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { mapFields } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { pick } from '../../model/objects.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { modelOfDdl } from '../../testing/exampleDdl.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { mergeFile } from '../../testing/mergeFile.ts';
import { outlineParts } from '../../testing/outlineParts.ts';
import { readText } from '../../testing/readText.ts';
import { readMermaid } from './readMermaid.ts';

/**
 * A test that depends on the types or keys of another target passes its own.
 */
const read = (text: string, target: TargetConfigs = polyglotTarget) => readText(readMermaid, { text, target });

/**
 * The entity c shows another name than it is called by, and the label of its group has an escaped
 * "&". The line with nothing but %% only parses because readMermaid blanks it first. In the last
 * line one end is the group people, not an entity, so that line can only end up as a warning.
 */
const shop = `---
Title:  "Corner shop"
---
erDiagram
  subgraph people ["Buyers &amp; sellers"]
    c["Customer"] { int number PK "What they are called by" }
  end
  c ||--o{ ORDER : places
  ORDER }o--|{ ITEM : lists
  ORDER {
    uuid *id
    %%
    %% Who pays
    int customer_number FK
    varchar(20)[] tags
    decimal(10,2) total
    double_precision weight
    bigint_unsigned views
    nvarchar(max) story
    Basket basket
    string token UK
  }
  people ||--|| ITEM : ignored
`;

test('a diagram has entities with keys, names and notes, containers, and lines with or without fields', async () => {
  const { parts, warnings } = await read(shop);

  // The marks !* appear on number, which has PK, and on id, which only has a star in front of its
  // name. Basket is no type of the target and becomes varchar. ITEM has no fields to refer to, so
  // its relationship has nothing on either side of the arrow.
  expect(outlineParts(parts)).toEqual([
    'Customer { number!* int }',
    'ORDER { id!* uuid, customer_number int, tags array { varchar }, total decimal, weight float8, views bigint, story nvarchar, basket varchar, token varchar }',
    'ITEM',
    'ORDER.customer_number -> Customer.number (0..n)',
    ' ->  (1..n)',
  ]);
  // Lists have to match in length and order here, so an empty object holds the place of an item
  // about which there is nothing more to check.
  expect(parts).toMatchObject({
    modelProperties: { modelName: 'Corner shop' },
    buckets: [{ name: 'Buyers & sellers' }],
    collections: [
      { code: 'c', bucketId: parts.buckets?.[0]?.id, properties: [{ description: 'What they are called by' }] },
      {
        properties: [
          {},
          { description: 'Who pays' },
          {},
          { precision: 10, scale: 2 },
          {},
          {},
          { hasMaxLength: true },
          {},
          {},
        ],
      },
      {},
    ],
    relationships: [{ name: 'places' }, { name: 'lists', level: 'entity', parentCardinality: '0..n' }],
  });
  // The order is that in which readMermaid joins its warnings: unknown types, then those of
  // buildParts, then those of findLines.
  expect(warnings?.map(({ message }) => message)).toEqual([
    expect.stringMatching(/varchar.*Basket/),
    expect.stringContaining('"ORDER_token_uk" was left out'),
    expect.stringContaining('"ignored" (people, ITEM)'),
  ]);
});

const keys = 'erDiagram\n A { int a PK\n int b PK\n int c UK\n int d UK }\n B { int e UK }';

test('several marks make one key over all their fields', async () => {
  const { collections: [a, b] = [] } = (await read(keys, exampleTarget)).parts;
  // The fields keep the order of the diagram, a, b, c, d, so the first two ids belong to the
  // primary key and the other two to the unique key.
  const keyIds = a?.properties?.map(({ id }) => ({ keyId: id })) ?? [];

  expect(a).toMatchObject({
    primaryKey: [{ compositePrimaryKey: keyIds.slice(0, 2) }],
    uniqueKey: [{ constraintName: 'A_c_d_uk', compositeUniqueKey: keyIds.slice(2) }],
  });
  // B has only one field with UK, so the mark goes on the field itself, and no key over several
  // fields is made.
  expect(b?.properties).toMatchObject([{ unique: true }]);
});

/**
 * By default A has the key id, and B has its own id and the foreign keys a_id and b_id, so a case
 * only gives what it is about. The line may hold more than one statement, and even further
 * entities.
 */
const two = (line: string, first = 'int id PK', second = 'int id PK\n int a_id FK\n int b_id FK') =>
  `erDiagram\n A { ${first} }\n B { ${second} }\n ${line}`;

// The names of the cases go on from one another, so their order matters to a reader. The part in
// brackets is the cardinality at the end of the child. In the third case the first line takes
// B.a_id, which leaves B without a free foreign key for C, so C.b_id refers to B.id instead.
test.each([
  ['the child is on the side of the many', two('B }o--|| A : x'), 'B.a_id -> A.id (0..n)'],
  ['or has the foreign key', two('B ||--|| A : x'), 'B.a_id -> A.id (1)'],
  [
    'unless another line has taken that',
    two('A ||--o{ B : x\n B ||--|| C : y\n C { int id PK\n int b_id }', 'int id PK', 'int id PK\n int a_id FK'),
    'C.b_id -> B.id (1)',
  ],
  ['keys of one size belong together', two('A ||--o{ B : x', 'int p PK\n int q PK'), 'B.a_id+B.b_id -> A.p+A.q (0..n)'],
  ['or unique keys', two('A ||--o{ B : x', 'int p UK\n int q UK'), 'B.a_id+B.b_id -> A.p+A.q (0..n)'],
  ['but no numbers to texts', two('A ||--o{ B : x', 'int id PK\n string p UK\n string q UK'), 'B.a_id -> A.id (0..n)'],
  ['a label may tell', two('A ||--o{ B : "FOREIGN KEY (b_id) REFERENCES s.A (id)"'), 'B.b_id -> A.id (0..n)'],
  ['or be the foreign key', two('A ||--o{ B : b_id'), 'B.b_id -> A.id (0..n)'],
  ['an entity may refer to itself', two('A |o--o{ A : x', 'int id PK\n int boss FK'), 'A.boss -> A.id (0..n)'],
  ['but a field never to itself', two('A ||--|| A : x', 'int id PK, FK'), ' ->  (1)'],
  [
    'many refer to one by a field without a mark',
    two('A ||--o{ B : x', 'int id PK', 'int a_id'),
    'B.a_id -> A.id (0..n)',
  ],
  [
    'by the one that is called most like it',
    two('STAR_SIGN ||--o{ B : x\n STAR_SIGN { int id PK }', 'int id PK', 'int star_id\n int star_sign_id'),
    'B.star_sign_id -> STAR_SIGN.id (0..n)',
  ],
  [
    'on either side, between one and one',
    two('B ||--|| A : x', 'int id PK', 'int id PK\n int a_id'),
    'B.a_id -> A.id (1)',
  ],
  ['but not to many', two('A }o--o{ B : x', 'int id PK', 'int a_id'), ' ->  (0..n)'],
  [
    'a field that is called after an entity is left to that',
    two('C ||--o{ B : x\n A ||--o{ B : y\n C { int id PK }', 'int id PK', 'int a_id FK'),
    ' ->  (0..n)',
  ],
  [
    'unless the parent has it in its own key',
    two('A ||--o{ B : x\n C { int id PK }', 'int c_id PK\n int no PK', 'int c_id FK\n int no FK'),
    'B.c_id+B.no -> A.c_id+A.no (0..n)',
  ],
  ['one foreign key is enough', two('A ||--o{ B : x\n A ||--o{ B : y', 'int id PK', 'int a_id FK'), ' ->  (0..n)'],
  ['without fields, entities are joined', two('A ||--o{ C : x'), ' ->  (0..n)'],
])('%s', async (_rule, text, line) => {
  // One item of the outline has to equal the line exactly. The entities and any other
  // relationships in it are not compared.
  expect(outlineParts((await read(text)).parts)).toContain(line);
});

// The three texts fail at different steps of parse: the wrong kind of diagram, no entities, and an
// attribute that has a type but no name.
test.each([
  ['flowchart TD\n A --> B', 'not an entity relationship diagram'],
  ['erDiagram\n%% soon', 'No entities detected'],
  ['erDiagram\n A ||--o{ B : x\n A { int }', 'syntax errors'],
])('%j is refused', async (text, message) => {
  await expect(read(text, jsonTarget)).rejects.toThrow(message);
});

test('a type without a size gets the same one as from a script, and a column that has one keeps it', async () => {
  const diagram = 'erDiagram\n t {\n decimal price\n bytea photo\n varchar name\n decimal id PK\n decimal(9,2) tax\n }';
  const result = await readText(readMermaid, { text: diagram, target: exampleTarget });
  const script = 'CREATE TABLE t (price decimal, photo bytea, name varchar, id decimal PRIMARY KEY, tax decimal(9,2));';
  // Leaves out ids, which are new with each reading, and keeps only what describes the type and
  // its size.
  const sizes = ({ collections: [table] = [] }: Pick<Model, 'collections'>) =>
    table?.properties?.map((field) => pick(field, ['childType', 'length', 'hasMaxLength', 'precision', 'scale']));
  const model = await modelOfDdl(script, 'postgres');
  const file = { path: 'a.mmd', format: 'mermaid', result } as const;
  // Merged into an empty model, a bare decimal or varchar has to get the same size as from the
  // script, while tax has its own 9 and 2 in both.
  expect(sizes(await mergeFile(exampleTarget, getEmptyModel(exampleTarget), file))).toEqual(sizes(model));

  // Here the model already has 12 and 3 for price, and the diagram only says decimal. The merge
  // must not put the size of a bare decimal over them.
  const sized = mapFields(model, (field) => (field.name === 'price' ? { ...field, precision: 12, scale: 3 } : field));
  const merged = await mergeFile(exampleTarget, sized, file);
  expect(sizes(merged)).toEqual(sizes(sized));
});
