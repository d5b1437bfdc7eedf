/*
 * Runs the whole reader on small files and compares the resulting parts and warnings. The files
 * are built as text by `writeFile`, `object` and `refer`, so parsing is covered too. Two large
 * ones, `conceptual` and `physical`, serve several tests, and some tests alter a copy of their
 * text with `replace`. A change to a name in them can therefore break a test further down. The
 * expected names show that objects made by `object` are called by their ids unless a `Name` is
 * given.
 */
import { expect, test } from 'vitest';
import { jsonTarget, mongoDbTarget, polyglotTarget } from '../../config/builtInTargets.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { outlineParts } from '../../testing/outlineParts.ts';
import { object, refer, writeFile } from '../../testing/powerDesignerFile.ts';
import { readText } from '../../testing/readText.ts';
import { readPowerDesigner } from './readPowerDesigner.ts';

/**
 * The ending matters: the reader takes the expected kind of model from the path, and a file whose
 * content disagrees is refused. Tests that need the features of a certain database pass their own
 * target.
 */
const read = (text: string, ending: string, target: TargetConfigs = polyglotTarget) =>
  readText(readPowerDesigner, { text, target, path: `shop.${ending}` });

/**
 * A data item holds the type that attributes of a conceptual model share.
 */
const item = (id: string, DataType: string, more = {}) => object('DataItem', id, { DataType, ...more });
/**
 * Written by hand, so that the attribute has neither a name nor a type of its own. Both must come
 * from the data item. The prefix in `BaseAttribute.Mandatory` also checks that the parser shortens
 * such names.
 */
const attribute = (id: string, itemId: string, more = {}) =>
  `<o:EntityAttribute Id="${id}"><a:BaseAttribute.Mandatory>1</a:BaseAttribute.Mandatory><c:DataItem>${refer('DataItem', itemId).join('')}</c:DataItem></o:EntityAttribute>${Object.keys(more).join('')}`;

/**
 * Each part has a purpose. The identifier lists p2 before p1, against the order of the attributes,
 * to show which order a key keeps. The type of `odd` is unknown, and `spare` is used by no
 * attribute. The choices of `state` have labels, which an enum can't hold. The relationship has no
 * identifier and no joins, so its cardinalities must decide on the parent. The association and the
 * business rule are there to be reported as left out.
 */
const conceptual = writeFile(
  'CDM',
  {
    DataItems: [
      item('number', 'I'),
      item('name', 'VA20', { Length: '20', Comment: 'As on the door' }),
      item('state', 'A1', { ListOfValues: 'o\topen\nc\tclosed' }),
      item('price', 'DC10,2', { Length: '10', Precision: '2', Displayed: '0' }),
      item('odd', 'XY7'),
      item('spare', 'I'),
    ],
    Entities: [
      object(
        'Entity',
        'party',
        { Description: String.raw`{\rtf1 Who buys\par}` },
        {
          Identifiers: [
            object('Identifier', 'key', {}, { 'Identifier.Attributes': refer('EntityAttribute', 'p2', 'p1') }),
          ],
          PrimaryIdentifier: refer('Identifier', 'key'),
          Attributes: [attribute('p1', 'number'), attribute('p2', 'name')],
        },
      ),
      object('Entity', 'person', {}, { Attributes: [attribute('q1', 'state')] }),
      object('Entity', 'order', {}, { Attributes: [attribute('o1', 'price'), attribute('o2', 'odd')] }),
    ],
    Relationships: [
      object(
        'Relationship',
        'places',
        { Entity1ToEntity2RoleCardinality: '1,1', Entity2ToEntity1RoleCardinality: '0,n' },
        { Object1: refer('Entity', 'party'), Object2: refer('Entity', 'order') },
      ),
    ],
    Inheritances: [object('Inheritance', 'kinds', {}, { ParentEntity: refer('Entity', 'party') })],
    InheritanceLinks: [
      object(
        'InheritanceLink',
        'l',
        {},
        { Object1: refer('Inheritance', 'kinds'), Object2: refer('Entity', 'person') },
      ),
    ],
    ConceptualDiagrams: [
      object(
        'ConceptualDiagram',
        'Buying',
        {},
        {
          Symbols: ['party', 'order'].map((id) =>
            object('EntitySymbol', `s-${id}`, {}, { Object: refer('Entity', id) }),
          ),
        },
      ),
    ],
    Associations: [object('Association', 'a')],
    BusinessRules: [object('BusinessRule', 'Pay first')],
  },
  { Name: 'Shop', Author: 'Ada' },
);

test('a conceptual model: shared items, keys, subtypes, diagrams, and what isn’t read', async () => {
  const { parts, warnings } = await read(conceptual, 'cdm');

  // In an outline, "!" marks a required field and "*" one of the primary key. The last line has no
  // fields, as relationships of conceptual models don't join attributes yet.
  expect(outlineParts(parts)).toEqual([
    'party { number!* int32, name!* varchar }',
    'person { state! char }',
    'order { price! decimal, odd! varchar }',
    ' ->  (0..n)',
  ]);
  const [party, person, order] = parts.collections ?? [];
  const [number, name] = party?.properties ?? [];
  // The identifier's order counts: name comes before number, though the entity lists them the
  // other way round. `relationName` is the name of the inheritance, and the comments are the rich
  // text without its markup.
  expect(party).toMatchObject({
    code: 'PARTY',
    comments: 'Who buys',
    childCollection: [person?.id],
    relationName: 'kinds',
    quorvelanMeta: { keyOrder: [name?.id, number?.id] },
  });
  // The length and the description come from the data item, since the attribute has neither.
  expect(name).toMatchObject({ length: 20, description: 'As on the door' });
  // The values are in the enum, and the comments repeat them because they have labels.
  expect(person?.properties?.[0]).toMatchObject({ enum: ['o', 'c'], comments: 'o: open\nc: closed' });
  // `Length` 10 becomes the precision and `Precision` 2 the scale. `Displayed` "0" gives
  // `vodaravoOnly`. The unknown type XY7 is kept in the comments, so that nobody has to look it up
  // in the file.
  expect(order?.properties).toMatchObject([
    { precision: 10, scale: 2, vodaravoOnly: true },
    { comments: expect.stringContaining('Original data type found in file: XY7') },
  ]);
  // The order is the first end, being `Object2`, but it is on the "many" side. So the line is
  // turned, and the party becomes the parent with cardinality "1".
  expect(parts).toMatchObject({
    relationships: [{ parentCollection: party?.id, parentCardinality: '1', childCardinality: '0..n' }],
    diagramViews: [{ name: 'Buying', entities: [party?.id, order?.id] }],
    modelProperties: { modelName: 'Shop', author: 'Ada', comments: expect.stringContaining('file: shop.cdm') },
  });
  // Two warnings name a feature: one for the associations, one for the type XY7.
  expect(warnings?.flatMap(({ feature }) => feature ?? [])).toEqual(['Associations', 'Data type']);
  // Objects that are left out are reported at the end, one by one and by name.
  expect(warnings?.slice(-2).map(({ message }) => message)).toEqual([
    'Left out: the data item spare',
    'Left out: the business rule Pay first',
  ]);
});

// The reference to `away` leads nowhere, so `withDataItem` returns the attribute unchanged. Its
// name then depends on its type of object, and its data type is the default one.
test('an attribute whose data item is in another file gets a name', async () => {
  const entities = [object('Entity', 'order', {}, { Attributes: [attribute('o1', 'away')] })];

  expect(outlineParts((await read(writeFile('CDM', { Entities: entities }), 'cdm')).parts)).toEqual([
    'order { New attribute! varchar }',
  ]);
});

/**
 * Two domains: an attribute below repeats the type of the first, and another differs from the
 * second.
 */
const domains = [object('Domain', 'Money', { DataType: 'DC12,2' }), object('Domain', 'Date', { DataType: 'D' })];
/**
 * The attribute has a type of its own beside the domain, as the reader compares the two.
 */
const ofDomain = (id: string, DataType: string, domain: string) =>
  object('EntityAttribute', id, { DataType }, { Domain: refer('Domain', domain) });
/**
 * An entity without an identifier. Further lists can be given in `more`.
 */
const plain = (id: string, attributes: readonly string[] = [], more = {}) =>
  object('Entity', id, {}, { Attributes: attributes, ...more });
/**
 * Each pair gets its own inheritance and link. They belong together by position: link l0 joins
 * inheritance i0 to the child of pair 0. A child in two pairs thus has two supertypes.
 */
const inherits = (...pairs: readonly (readonly [parent: string, child: string])[]) => ({
  Inheritances: pairs.map(([parent], at) =>
    object('Inheritance', `i${at}`, {}, { ParentEntity: refer('Entity', parent) }),
  ),
  InheritanceLinks: pairs.map(([, child], at) =>
    object(
      'InheritanceLink',
      `l${at}`,
      {},
      { Object1: refer('Inheritance', `i${at}`), Object2: refer('Entity', child) },
    ),
  ),
});
/**
 * An area names its members in `AttachedObjects`. The entities themselves don't mention the area.
 */
const area = (id: string, ...members: readonly string[]) =>
  object('Area', id, {}, { AttachedObjects: refer('Entity', ...members) });

// "DC12,2" equals the type of Money, so `total` refers to that domain. "DT" isn't the "D" of Date,
// so `day` keeps its own type and the link to the domain is dropped.
test('an attribute refers to its domain as long as it has the type of that', async () => {
  const attributes = [ofDomain('total', 'DC12,2', 'Money'), ofDomain('day', 'DT', 'Date')];
  const { parts } = await read(writeFile('LDM', { Domains: domains, Entities: [plain('order', attributes)] }), 'ldm');

  expect(outlineParts(parts)).toEqual(['order { total #Money, day datetime }', '#Money decimal', '#Date date']);
});

// At first, a lies in area one, b in area two and c in none. In the first case a is the only root
// of the chain, so b leaves two and c joins them in one. In the second case c has the roots a and
// b, which lie in different areas, so all three end outside.
test.each([
  ['follow their supertype', inherits(['a', 'b'], ['b', 'c']), { a: 'one', b: 'one', c: 'one' }, /^Supertype a /],
  ['leave with supertypes that lie apart', inherits(['a', 'c'], ['b', 'c']), {}, /^Supertypes a, b /],
])('subtypes %s', async (_rule, inheritances, expected, message) => {
  // The entities are listed from the bottom up, so the family is first met at a subtype and has to
  // be found by going up.
  const text = writeFile('LDM', {
    Entities: ['c', 'b', 'a'].map((id) => plain(id)),
    ArchitectureAreas: [area('one', 'a'), area('two', 'b')],
    ...inheritances,
  });
  const { parts, warnings } = await read(text, 'ldm');
  // From the id of a container to its name, as the ids are less readable in a failure.
  const nameOf = (id = '') => parts.buckets?.find((bucket) => bucket.id === id)?.name;
  // Entities outside all containers are dropped here. An empty result therefore means that none is
  // in one.
  const places = parts.collections?.flatMap(({ collectionName, bucketId }) =>
    bucketId ? [[collectionName, nameOf(bucketId)]] : [],
  );

  expect(Object.fromEntries(places ?? [])).toEqual(expected);
  // Other warnings may be there as well: in the first case b is a supertype too, and gets its own.
  expect(warnings).toContainEqual({ message: expect.stringMatching(message) });
});

/**
 * Columns are required unless `more` says otherwise. The prefix in `Column.Mandatory` is one that
 * the parser removes.
 */
const column = (id: string, DataType: string, more = {}) =>
  object('Column', id, { DataType, 'Column.Mandatory': '1', ...more });
/**
 * The parent's column comes first, as in the file.
 */
const join = (id: string, parent: string, child: string) =>
  object('ReferenceJoin', id, {}, { Object1: refer('Column', parent), Object2: refer('Column', child) });
/**
 * The keys k1 and k3 share the code KEY_1, and k2 has a single column, so that it can become a
 * property of that column. The index has one column in descending order and one that is an
 * expression. The reference `away` has a parent in no table of the file. In the extended
 * attributes, X has length 9 but no value, while Team has one. The view renames L3 to T. The
 * shortcut below `DBMS` tells which database the types belong to.
 */
const physical = writeFile('PDM', {
  DBMS: [object('Shortcut', 'dbms', { Name: 'Microsoft SQL Server 2008', Code: 'MSSQLSRV2008' })],
  Users: [object('User', 'sales')],
  Tables: [
    object(
      'Table',
      'lines',
      {
        ExtendedAttributesText:
          '{00000000-0000-0000-0000-000000000001},X,9={00000000-0000-0000-0000-000000000002},Team,4=Blue\n',
      },
      {
        Owner: refer('User', 'sales'),
        Columns: [column('l1', 'int', { Identity: '1' }), column('l2', 'smallint'), column('l3', 'varchar(20)')],
        Keys: [
          object('Key', 'k1', { Name: 'Key_1', Code: 'KEY_1' }, { 'Key.Columns': refer('Column', 'l1', 'l2') }),
          object('Key', 'k2', { Name: 'by_text', Code: 'by_text' }, { 'Key.Columns': refer('Column', 'l3') }),
        ],
        PrimaryKey: refer('Key', 'k1'),
        Indexes: [
          object(
            'Index',
            'latest',
            { Unique: '1' },
            {
              IndexColumns: [
                object('IndexColumn', 'ic', { Ascending: '0' }, { Column: refer('Column', 'l3') }),
                object('IndexColumn', 'lower', { 'IndexColumn.Expression': 'lower(L3)' }),
              ],
            },
          ),
        ],
      },
    ),
    object(
      'Table',
      'notes',
      {},
      {
        Columns: [column('n1', 'int'), column('n2', 'smallint')],
        Keys: [object('Key', 'k3', { Code: 'KEY_1' }, { 'Key.Columns': refer('Column', 'n1', 'n2') })],
      },
    ),
  ],
  References: [
    object(
      'Reference',
      'fk',
      { Cardinality: '0..*', DeleteConstraint: '2', ForeignKeyConstraintName: 'FK_NOTES' },
      {
        ParentTable: refer('Table', 'lines'),
        ChildTable: refer('Table', 'notes'),
        Joins: [join('j1', 'l1', 'n1'), join('j2', 'l2', 'n2')],
      },
    ),
    object(
      'Reference',
      'away',
      {},
      { ParentTable: refer('Shortcut', 'elsewhere'), ChildTable: refer('Table', 'notes') },
    ),
  ],
  Views: [
    object('View', 'texts', { 'View.SQLQuery': 'select L3 as T from LINES' }, { Columns: [object('ViewColumn', 't')] }),
  ],
});

// The column writes the type as "[SALES].[PHONE]", with brackets and in capitals, while the user
// and the type have small letters in their names. It must still be matched.
test('a type that a user of the database has created belongs to that user', async () => {
  const file = writeFile('PDM', {
    DBMS: [object('Shortcut', 'dbms', { Name: 'Microsoft SQL Server 2008', Code: 'MSSQLSRV2008' })],
    Users: [object('User', 'sales')],
    AbstractDataTypes: [
      object('AbstractDataType', 'phone', { DataType: 'varchar(20)' }, { Owner: refer('User', 'sales') }),
    ],
    Tables: [
      object(
        'Table',
        'orders',
        {},
        { Owner: refer('User', 'sales'), Columns: [column('buyer', '[SALES].[PHONE]'), column('seller', 'int')] },
      ),
    ],
  });
  const { parts } = await read(file, 'pdm', exampleTarget);

  const [phone] = parts.definitions ?? [];
  // The type itself keeps the user in a note, whose id is that of the user's container. The column
  // `buyer` refers to the type, and `seller` has a plain one.
  expect(phone).toMatchObject({ quorvelanMeta: { schemaOfType: { bucketId: parts.buckets?.[0]?.id } } });
  expect(parts.collections?.[0]?.properties).toMatchObject([{ ref: phone?.id }, { childType: 'int' }]);
});

// With the example target, whose types and keywords are those expected below, keys, indexes and
// own properties can be compared in detail.
test('a physical model keeps what its database has', async () => {
  const { parts, warnings } = await read(physical, 'pdm', exampleTarget);

  // Both joins are in the one relationship, in the order of the file. The reference `away` gives
  // no line.
  expect(outlineParts(parts)).toEqual([
    'lines { l1!* int, l2!* smallint, l3! varchar }',
    'notes { n1! int, n2! smallint }',
    'notes.n1+notes.n2 -> lines.l1+lines.l2 (0..n)',
  ]);
  const [lines] = parts.collections ?? [];
  const [l1, l2, l3] = lines?.properties ?? [];
  // "Team,4=Blue" becomes the property Team without the line end, and X is absent because its
  // value is empty. `Ascending` "0" gives "descending". The index has one key part, as the
  // expression has no column to point to.
  expect(lines).toMatchObject({
    bucketId: parts.buckets?.[0]?.id,
    Team: 'Blue',
    primaryKey: [{ compositePrimaryKey: [{ keyId: l1?.id }, { keyId: l2?.id }] }],
    Indxs: [{ indxName: 'latest', indxKey: [{ keyId: l3?.id, type: 'descending' }] }],
  });
  // Its expression can't be read, and L3 alone isn't unique.
  expect(lines).not.toMatchObject({ Indxs: [{ uniqueIndx: true }] });
  // A unique key of one column belongs to that column, and its name stays because no other table
  // uses it.
  expect(l3).toMatchObject({ unique: true, uniqueKeyOptions: [{ constraintName: 'by_text' }] });
  // Each table has a key of this name, and a database would take only one.
  expect(JSON.stringify(lines)).not.toContain('KEY_1');
  // The view's column T is found as L3 of the table through the query. The relationship takes its
  // code from the name of the constraint, and delete action "2" becomes CASCADE.
  expect(parts).toMatchObject({
    buckets: [{ name: 'sales' }],
    views: [{ name: 'texts', properties: [{ name: 't', refIdPath: [lines?.id, l3?.id] }] }],
    relationships: [{ name: 'fk', code: 'FK_NOTES', customProperties: { relationshipOnDelete: 'CASCADE' } }],
  });
  // Up to two warnings are taken but just one is expected, so a second one of whatever kind fails
  // the test.
  expect(warnings?.slice(0, 2)).toMatchObject([
    { message: expect.stringContaining('"away" was left out'), skipped: 'relationship' },
  ]);
});

// The same file with the older names for the ends. For references `Object1` is the parent, unlike
// in relationships, where it is the second entity.
test('a reference of an old version names its tables as its ends', async () => {
  const old = physical.replaceAll('c:ParentTable', 'c:Object1').replaceAll('c:ChildTable', 'c:Object2');

  expect((await read(old, 'pdm')).parts.relationships).toMatchObject([{ name: 'fk' }]);
});

// Two tables have the code "orders" and differ in their owner. The view must be based on the one
// of shop, the second, although the first also fits by name. The query writes SHOP in capitals, so
// case must not matter.
test('a view shows the table of the schema that its query names', async () => {
  const table = (id: string, owner: string, columnId: string) =>
    object('Table', id, { Code: 'orders' }, { Owner: refer('User', owner), Columns: [column(columnId, 'int')] });
  const texts = { 'View.SQLQuery': 'select PLACE from SHOP.orders' };
  const text = writeFile('PDM', {
    Users: [object('User', 'web'), object('User', 'shop')],
    Tables: [table('t1', 'web', 'visit'), table('t2', 'shop', 'place')],
    Views: [object('View', 'v', texts, { Columns: [object('ViewColumn', 'place')] })],
  });
  const { collections, views } = (await read(text, 'pdm')).parts;

  expect(views).toMatchObject([{ viewOn: collections?.[1]?.id, properties: [{ type: 'reference' }] }]);
});

// The sizes must come from the written type, as the column has no `Length` or `Precision`.
// `NUMBER(*,2)` gets precision 38 for the star. "&lt;UNDEF&gt;" is escaped because it stands in
// XML, and ends as the default type. The doubled quote in the enum is one quote in its value.
test.each([
  ['Money(5,2)', { precision: 5, scale: 2 }],
  ['price(5,2)', { type: 'numeric', precision: 5, scale: 2 }],
  ['timestamp(3) with time zone', { type: 'timestamp', precision: 3 }],
  ['RAW(16)', { mode: 'varbinary', length: 16 }],
  ['numeric identity', { mode: 'numeric' }],
  ['LONG', { type: 'string' }],
  ['&lt;UNDEF&gt;', { mode: 'varchar' }],
  ['NUMBER(*,2)', { precision: 38, scale: 2 }],
  ['INTERVAL DAY(2) TO SECOND(6)', { type: 'string', hasMaxLength: true }],
  ['varchar(5) CHARACTER SET LATIN', { type: 'string', length: 5 }],
  ['int4[]', { type: 'array' }],
  ["enum('new','it''s used')", { enum: ['new', "it's used"] }],
])('a column of the type %s', async (type, expected) => {
  // The table has one column, so the expected list has one entry and describes that column in full
  // or in part.
  const text = writeFile('PDM', { Tables: [object('Table', 'goods', {}, { Columns: [column('c', type)] })] });
  const { parts } = await read(text, 'pdm');

  expect(parts.collections?.[0]?.properties).toMatchObject([expected]);
});

// An empty type gives the default type of the target. As neither a type nor a length limits the
// text, `hasMaxLength` is set and longer values still fit.
test('a column without a type is a text of any length', async () => {
  const text = writeFile('PDM', { Tables: [object('Table', 'goods', {}, { Columns: [column('c', '')] })] });
  const { parts } = await read(text, 'pdm', exampleTarget);

  expect(parts.collections?.[0]?.properties).toMatchObject([{ childType: 'varchar', hasMaxLength: true }]);
});

// The character stands here raw and as a reference, and XML 1.0 allows neither. The parser reports
// both, as it does the line before the start, but the reader ignores these errors and goes on.
test('a control character in a text is no fault, nor is an empty line in front', async () => {
  const { parts } = await read(
    `\n${writeFile('PDM', { Tables: [object('Table', 'goods', { Comment: 'a\u000bb&#11;c' })] })}`,
    'pdm',
  );

  expect(parts.collections).toHaveLength(1);
});

// The target has other indexes and types than the file's database. The first warning is about the
// indexes, and the second names the database that the `DBMS` shortcut stands for.
test('in another database, indexes stay behind, and the person learns whose types they were', async () => {
  const { warnings } = await read(physical, 'pdm', mongoDbTarget);

  expect(warnings?.slice(0, 2)).toMatchObject([
    { feature: 'Incompatible Indexes' },
    { message: expect.stringContaining('Microsoft SQL Server 2008') as string },
  ]);
});

// The first two have a signature that doesn't fit the ending, and the message depends on the
// target. The letter has no signature, so the parser's error is swallowed and the file counts as
// another format. The next two have one, so the error is passed on: for the cut end, and for a "&"
// that starts no entity. The last has valid content, but its ending isn't supported.
test.each([
  ['cdm', conceptual.replace('CDM_', 'PDM_'), polyglotTarget, 'not a PowerDesigner conceptual model file'],
  ['cdm', conceptual.replace('CDM_', 'PDM_'), jsonTarget, 'associated with logical model'],
  ['pdm', 'Dear reader,', jsonTarget, 'not a PowerDesigner physical model file'],
  ['pdm', physical.slice(0, -30), jsonTarget, /unclosed tag/],
  ['pdm', physical.replace('FK_NOTES', 'R & D'), jsonTarget, /a "&"/],
  ['oom', conceptual, polyglotTarget, 'Unsupported PowerDesigner model type'],
])('a .%s file that can’t be read, %#', async (ending, text, target, message) => {
  // A text is looked for inside the message, and a pattern is matched against it.
  await expect(read(text, ending, target)).rejects.toThrow(message);
});
