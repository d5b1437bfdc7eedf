/*
 * Feeds small XML Schemas to the reader and compares a compact outline of the resulting entities,
 * definitions and relationships, and sometimes the warnings, with what the schema means. The
 * helpers nest: markup for elements and constraints is wrapped in a schema root, read for a
 * target, and then outlined. Some tests go further than the outline: they write JSON Schema and
 * validate data with it, or import the parts into a model and look for faults. Each test reads its
 * own text, so their order doesn't matter.
 */
import { expect, test } from 'vitest';
import { jsonTarget } from '../../config/builtInTargets.ts';
import { emptyLayout } from '../../model/layout.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { findFaults } from '../../testing/invariants.ts';
import { outlineParts } from '../../testing/outlineParts.ts';
import { readText } from '../../testing/readText.ts';
import { findViolations } from '../../workers/sampleWorker/findViolations.ts';
import { importParts } from '../importing/importParts.ts';
import { convertJsonSchemaToEntity } from '../jsonSchema/readSchema.ts';
import { convertEntityToJsonSchema } from '../jsonSchema/writeSchema.ts';
import { readXsd } from './readXsd.ts';

type Given = Partial<Parameters<typeof readText>[1]>;

/**
 * The default namespace is that of XML Schema, so tags and built-in types need no prefix, while
 * references to the schema's own declarations need my:.
 */
const schema = (content: string) =>
  `<schema xmlns="http://www.w3.org/2001/XMLSchema" xmlns:my="urn:my" targetNamespace="urn:my">${content}</schema>`;
/**
 * What is given comes last and wins: a test that passes its own text makes the content irrelevant,
 * and one that passes a target replaces the JSON one.
 */
const read = (content: string, given: Given = {}) =>
  readText(readXsd, { text: schema(content), target: jsonTarget, ...given });
const outline = async (content: string, given?: Given) => outlineParts((await read(content, given)).parts);
/**
 * The last argument lands behind the type but still inside the element, which is where XML Schema
 * expects keys and their references.
 */
const element = (name: string, content: string, after = '') =>
  `<element name="${name}"><complexType>${content}</complexType>${after}</element>`;
/**
 * Several field paths make one constraint over all these fields together, not one constraint for
 * each.
 */
const constraint = (tag: string, attributes: string, path: string, ...fields: string[]) =>
  `<${tag} ${attributes}><selector xpath="${path}"/>${fields.map((field) => `<field xpath="${field}"/>`).join('')}</${tag}>`;

test('attributes come first, then elements, then choices', async () => {
  // The choice stands first and the attribute last, so the expected order can't come from the
  // order in the text.
  const content = `
    <sequence>
      <choice><element name="card" type="string"/><element name="cash" type="boolean"/></choice>
      <element name="note" type="string" minOccurs="0"/>
      <element name="paid" type="date" nillable="true"/>
      <element name="line" maxOccurs="unbounded"><complexType><simpleContent><extension base="decimal">
        <attribute name="unit" type="string"/>
      </extension></simpleContent></complexType></element>
    </sequence>
    <attribute name="number" type="int" use="required"/>`;

  // An exclamation mark means required. The note lacks it because of minOccurs, and paid because
  // it may be nil, although the element itself has to occur. A line has both text and an
  // attribute, so its text needs a field of its own, called value.
  expect(await outline(element('order', content))).toEqual([
    'order { number! integer, note string, paid string, line! array { object { value! number, unit string } }, oneOf { object { card! string }, object { cash! boolean } } }',
  ]);
});

test('attributes of a group are those of each element that uses it', async () => {
  // The group is placed behind the elements that use it, so this also covers references to later
  // declarations.
  const group = '<attributeGroup name="dated"><attribute name="from" type="date" use="required"/></attributeGroup>';
  const use = '<attributeGroup ref="my:dated"/>';
  const price = element('price', `<attribute name="sum" type="int"/>${use}`);

  expect(await outline(element('offer', use) + price + group)).toEqual([
    'offer { from! string }',
    'price { sum integer, from! string }',
    '#dated object { from! string }',
  ]);
});

const card = '<element name="card" type="string"/>';
const cash = '<element name="cash" type="boolean"/>';

test('a choice that may stay empty has an alternative for that', async () => {
  // The third alternative is for neither element. Without it, exactly one of the others would have
  // to match, and an empty order would be refused although minOccurs is 0.
  expect(await outline(element('order', `<choice minOccurs="0">${card}${cash}</choice>`))).toEqual([
    'order { oneOf { object { card! string }, object { cash! boolean }, object { not } } }',
  ]);
});

/**
 * A choice has to refuse this, while a sequence of the two elements, or a choice that may occur
 * twice, accepts such a combination.
 */
const both = { card: 'a', cash: true };
const sizes = `<simpleType><union memberTypes="int"><simpleType><restriction base="string">
  <enumeration value="S"/></restriction></simpleType></union></simpleType>`;

// Each row has the content of the element, then data that has to pass and data that has to fail.
// In the third row, {} passes since choosing cash with minOccurs 0 already satisfies the choice.
// Where the choice may occur twice, each element may be repeated, so its values are arrays.
test.each<[string, object[], object[]]>([
  [`<choice>${card}${cash}</choice>`, [{ card: 'a' }], [{}, both, { card: 'a', other: 1 }]],
  [`<choice minOccurs="0">${card}${cash}</choice>`, [{}, { cash: true }], [both, { card: 1 }, { card: null }]],
  [`<choice>${card}<element name="cash" type="boolean" minOccurs="0"/></choice>`, [{}, { card: 'a' }], [both]],
  [`<choice>${card}${cash}<any/></choice>`, [{ other: 1 }], [both]],
  [`<choice><sequence>${card}${cash}</sequence><element name="gift"/></choice>`, [both], [{}]],
  [`<choice maxOccurs="2">${card}${cash}</choice>`, [{ card: ['a'], cash: [true] }], [{}, { card: [1] }]],
  [`<choice minOccurs="0" maxOccurs="2">${card}${cash}</choice>`, [{}], [{ card: ['a'], cash: [1] }]],
  ['<complexContent><extension base="my:open"/></complexContent>', [{ other: 1 }], []],
  [`<attribute name="size">${sizes}</attribute>`, [{ size: 42 }, { size: 'S' }], [{ size: 'XS' }]],
])('the schema of %s means the same, and gives the same entity back', async (content, valid, invalid) => {
  // The open type is there for the row that extends it, and stays unused in the others.
  const { parts } = await read(`${element('order', content)}<complexType name="open"><anyAttribute/></complexType>`);
  const request = { target: jsonTarget, model: getEmptyModel(jsonTarget), collection: parts.collections![0]! };
  const written = convertEntityToJsonSchema(request);
  const back = convertJsonSchemaToEntity({ ...request, schema: written });

  // Filtering keeps the order, so one comparison proves both directions: a refused valid value
  // would be absent from the result, and an accepted invalid one would be extra. In the first row,
  // only the first of four objects may remain.
  expect([...valid, ...invalid].filter((data) => findViolations({ schema: written, data }).length === 0)).toEqual(
    valid,
  );
  expect(outlineParts({ collections: [back] })).toEqual(outlineParts({ collections: [request.collection] }));
  // Writing the entity that was read back has to give the same schema again, which also covers
  // details that an outline leaves out.
  expect(convertEntityToJsonSchema({ ...request, collection: back })).toEqual(written);
});

test('a simple type has the facets of all that it derives from', async () => {
  // The type small precedes the type it derives from, and the type long derives from the built-in
  // one, not from itself. Backslashes are doubled because this is an ordinary template string: the
  // reader sees a single one.
  const content = `
    <simpleType name="small"><restriction base="my:count"><maxExclusive value="10"/></restriction></simpleType>
    <simpleType name="count"><restriction base="int"><minInclusive value="1"/></restriction></simpleType>
    <simpleType name="long"><restriction base="long"><maxInclusive value="9223372036854775807"/></restriction></simpleType>
    <simpleType name="code"><annotation><documentation>
      Two &amp;
      more </documentation></annotation>
      <restriction base="string"><pattern value="\\i\\-?\\d"/><enumeration value="a1"/></restriction></simpleType>`;

  // The first type has its own upper limit and the lower one of its base. The limit of long stays
  // a string, since a JavaScript number would round it to 9223372036854775808. In draft-07,
  // exclusiveMaximum is a number, not a flag.
  expect((await read(content, { model: { dbVersion: 'draft-07' } })).parts.definitions).toMatchObject([
    { childType: 'integer', minimum: 1, exclusiveMaximum: 10 },
    { minimum: 1 },
    { maximum: '9223372036854775807' },
    { pattern: '^[_:A-Za-z]-?\\d$', enum: ['a1'], description: 'Two &\nmore' },
  ]);
});

/**
 * A branch may contain another branch, so copying the members of the type at each use would never
 * end.
 */
const tree = `
  <element name="tree" type="my:branch"/>
  <complexType name="named"><attribute name="name" type="string"/></complexType>
  <complexType name="branch"><complexContent><extension base="my:named"><sequence>
    <element name="twig" type="my:branch" minOccurs="0"/>
  </sequence></extension></complexContent></complexType>`;

// By default, the entity has the inherited name itself, while the definition of branch refers to
// its base. Without entities, all is left to definitions. With normalization, branch becomes an
// entity with a generated id, and both uses of it become foreign keys.
test.each<[Given['options'], string[]]>([
  [
    {},
    [
      'tree { name string, twig #branch }',
      '#named object { name string }',
      '#branch object { named! #named, twig #branch }',
    ],
  ],
  [
    { destination: 'model_definition' },
    ['#tree #branch', '#named object { name string }', '#branch object { named! #named, twig #branch }'],
  ],
  [
    { normalization: true },
    [
      'tree { name string, twig_id integer }',
      'branch { id!* integer, name string, twig_id integer }',
      'tree.twig_id -> branch.id (1)',
      'branch.twig_id -> branch.id (1)',
    ],
  ],
])('a type that contains itself comes to an end, with %j', async (options, expected) => {
  expect(await outline(tree, { options })).toEqual(expected);
});

test.each([false, true])('groups that multiply come to an end (normalization: %s)', async (normalization) => {
  // The groups form a ring, as g39 refers to g0 again. Each refers to the next one four times, so
  // copying at every use would mean about 4^40 copies before the ring even closes.
  const groups = Array.from({ length: 40 }, (_, at) => {
    const next = `<group ref="my:g${(at + 1) % 40}"/>`;
    return `<group name="g${at}"><sequence>${next}${next}<choice>${next}</choice>${element(`e${at}`, next)}</sequence></group>`;
  });
  const { parts } = await read(element('root', '<group ref="my:g0"/>') + groups.join(''), {
    options: { normalization },
  });

  // Only the size is limited here, not the exact result: what matters is that it doesn't grow with
  // the number of paths.
  expect(parts.collections!.length).toBeLessThan(100);
});

test('the tables of a database become entities, joined by its key references', async () => {
  const key = '<attribute name="shop" type="int"/><attribute name="number" type="int"/>';
  const tables = `<choice maxOccurs="unbounded">${element('order', key)}${element('line', key)}</choice>`;
  // The last reference has one field where the key has two, and selects an attribute that no line
  // has, so it can't be joined.
  const keys = [
    constraint('key', 'name="orderKey"', './/my:order', '@shop', '@number'),
    constraint('keyref', 'name="ofOrder" refer="my:orderKey"', './/my:line', '@shop', '@number'),
    constraint('keyref', 'name="broken" refer="my:orderKey"', './/my:line', '@gone'),
  ];
  const { parts, warnings } = await read(element('data', tables, keys.join('')), { target: exampleTarget });

  // The root called data is absent, since it contains nothing but tables. The key makes its fields
  // required in order, while those that refer to it stay optional in line.
  expect(outlineParts(parts)).toEqual([
    'order { shop!* int, number!* int }',
    'line { shop int, number int }',
    'line.shop+line.number -> order.shop+order.number (n)',
  ]);
  // One key over two fields, not two keys of one field each.
  expect(parts.collections![0]!.primaryKey).toMatchObject([{ compositePrimaryKey: { length: 2 } }]);
  expect(warnings).toMatchObject([{ skipped: 'key', message: expect.stringContaining('"broken"') }]);
});

test('a key holds for each element that it selects, and may be unique over several fields', async () => {
  const key = '<attribute name="no" type="int"/><attribute name="year" type="int"/>';
  const tables = `<choice maxOccurs="unbounded">${element('car', key)}${element('bike', key)}</choice>`;
  // The star selects both cars and bikes, so each gets the primary key, whereas the second
  // constraint only selects cars.
  const keys = constraint('key', 'name="k"', '*', '@no') + constraint('unique', 'name="u"', 'my:car', '@no', '@year');
  const { parts, warnings } = await read(element('data', tables, keys), { target: exampleTarget });

  expect([outlineParts(parts), warnings]).toEqual([['car { no!* int, year int }', 'bike { no!* int, year int }'], []]);
  expect(parts.collections![0]!.uniqueKey).toMatchObject([{ constraintName: 'u', compositeUniqueKey: [{}, {}] }]);
});

test('one attribute is unique, also if its type has a name, or the report says that it is not', async () => {
  const isbn = '<simpleType name="Isbn"><restriction base="string"/></simpleType>';
  // The selector is a dot, so the constraint applies to the very element that contains it.
  const book = element(
    'book',
    '<attribute name="isbn" type="my:Isbn"/>',
    constraint('unique', 'name="u"', '.', '@isbn'),
  );
  const { parts } = await read(isbn + book, { target: exampleTarget });
  const [field] = parts.collections![0]!.properties!;
  expect(parts.collections![0]!.uniqueKey).toMatchObject([{ compositeUniqueKey: [{ keyId: field!.id }] }]);
  // The same schema for the JSON target: there, the constraint ends up as a warning instead of
  // being lost silently.
  expect((await read(isbn + book)).warnings).toMatchObject([{ skipped: 'key' }]);
});

test("a type of the schema's own doesn't hide the built-in one of its name", async () => {
  // The attribute's type has no prefix and therefore means the built-in int, although my:int
  // exists as well.
  const content = element('a', '<attribute name="b" type="int"/>') + '<complexType name="int"/>';

  expect(await outline(content)).toContain('a { b integer }');
});

// The numbers are the expected relationships and nested entities. Order refers to party, and firm
// is a subtype of party, which makes two relationships. With nested entities, firm is put into
// party instead, so one relationship remains.
test.each([
  [{ graphDB: true, relationships: { connectOnEntityLevel: true, connectOnFieldLevel: false } }, 2, 0],
  [{ nestedCollections: true }, 1, 1],
  [{ reverseMissedJsonPropertyAsNull: true }, 2, 0],
])('a target with %j gets a sound model', async (features, relationships, nested) => {
  const target = { ...jsonTarget, featuresConfigJSON: { ...jsonTarget.featuresConfigJSON, ...features } };
  const id = '<attribute name="id" type="ID"/>';
  const order = element('order', '<sequence><element ref="my:party" minOccurs="0"/></sequence>');
  const { parts } = await read(`${order}${element('party', id)}<element name="firm" substitutionGroup="my:party"/>`, {
    target,
  });
  const { model } = await importParts({
    target,
    model: { id: 'model', appTarget: 'JSON', modelName: '', definitions: { id: 'definitions' } },
    files: [{ path: 'a.xsd', sourceKind: 'xsd', containerName: 'a', parts }],
    choose: async () => 'merge',
  });

  // The layout is empty, so faults about boxes tell nothing about the model.
  expect(findFaults(model, emptyLayout, target).filter((fault) => !fault.includes('box'))).toEqual([]);
  expect(model.relationships).toHaveLength(relationships);
  expect(model.collections?.filter(({ parentCollection }) => parentCollection)).toHaveLength(nested);
});

test('references and substitution groups join entities that have keys', async () => {
  const id = '<attribute name="id" type="ID"/>';
  // The firm has no type of its own and takes that of party, the head of its substitution group.
  const content = [
    element('order', `${id}<sequence><element ref="my:party"/><element ref="my:line" maxOccurs="9"/></sequence>`),
    element('party', id),
    element('line', ''),
    '<element name="firm" substitutionGroup="my:party"/>',
  ];

  // A single party is joined by a foreign key in order, which is required as minOccurs defaults to
  // 1. Several lines can't be, so line gets the key of order instead, and the array remains.
  expect((await outline(content.join(''))).filter((line) => !line.startsWith('#'))).toEqual([
    'order { id* string, party_id! string, line! array { #line } }',
    'party { id* string }',
    'line { order_id string }',
    'firm { id* string }',
    'firm.id -> party.id (1)',
    'order.party_id -> party.id (1)',
    'line.order_id -> order.id (n)',
  ]);
});

test('files that include each other are read once, and what is missing is named with its place', async () => {
  const content = `<include schemaLocation="types.xsd"/>\n<import schemaLocation="gone.xsd"/>\n<element name="a" type="my:b"/>`;
  const others = {
    'types.xsd': schema(
      '<include schemaLocation="main.xsd"/>\n<complexType name="b"><attribute name="c" type="my:lost"/></complexType>',
    ),
  };
  // The path lets the reader recognize the main file when types.xsd includes it in turn.
  const { parts, warnings } = await read(content, { path: 'main.xsd', others });

  // An attribute whose type is missing is kept as a string, not dropped.
  expect(outlineParts(parts)).toEqual(['a { c string }', '#b object { c string }']);
  expect(warnings).toMatchObject([
    { skipped: 'schema', place: { line: 2 } },
    { skipped: 'type', place: { file: 'types.xsd', line: 2 } },
  ]);
});

test('a redefined type has what it had before, and what is added', async () => {
  // Inside a redefinition, the type's own name means its former version. Taken as the new one, the
  // type would extend itself.
  const added = '<extension base="my:b"><attribute name="new" type="int"/></extension>';
  const content = `<redefine schemaLocation="old.xsd"><complexType name="b"><complexContent>${added}</complexContent></complexType></redefine>`;
  const old = '<element name="a" type="my:b"/><complexType name="b"><attribute name="old" type="int"/></complexType>';

  // The element is declared in the old file, and still gets the redefined type.
  expect(await outline(content, { others: { 'old.xsd': schema(old) } })).toContain('a { old integer, new integer }');
});

test('the DOCTYPE of an old schema is no obstacle', async () => {
  // The name of the element comes from an entity declared here, so the declarations have to be
  // applied, not just skipped.
  const doctype = `<!DOCTYPE schema PUBLIC "-//W3C" "XMLSchema.dtd" [<!ENTITY % p ''><!ENTITY it 'order'>]>`;

  expect(await outline('', { text: doctype + schema(element('&it;', '')) })).toEqual(['order']);
});

// Lines count from 1. In the second case the text ends early, and the innermost open element is
// the one to name.
test.each([
  [schema('\n<element name="a">'), /closing tag/i, 2],
  ['<schema><element>', /<element> is not closed/, 1],
  ['\n\n<html/>', /<html>/, 3],
])('a wrong file gives a sentence and the place', async (text, message, line) => {
  await expect(read('', { text })).rejects.toMatchObject({ message: expect.stringMatching(message), place: { line } });
});

test('deep nesting is read, and nesting without end is called that', async () => {
  // Each level adds three nested tags, so 150 levels are 450 tags deep and 2000 levels are 6000.
  const nest = (depth: number): string => (depth === 0 ? '' : element('a', `<sequence>${nest(depth - 1)}</sequence>`));

  expect((await outline(nest(150))).join().match(/\ba\b/g)).toHaveLength(150);
  // The reader has to fail with a sentence of its own, not with an overflow of the call stack.
  await expect(read(nest(2000))).rejects.toThrow('nested too deeply');
});
