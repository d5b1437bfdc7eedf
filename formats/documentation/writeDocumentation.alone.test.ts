// @vitest-environment jsdom
import { marked } from 'marked';
import { expect, test } from 'vitest';
import type { DiagramSource } from '../../diagrams/scene/diagramContent.ts';
import type { Model } from '../../model/model.ts';
import { entity, field, itemOf, modelOf, referTo } from '../../testing/documentModels.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { createShopSource, createShopStore } from '../../testing/exampleShop.ts';
import { deriveOrUpdate } from '../../testing/polyglotShop.ts';
import { films, networkTarget } from '../../testing/graphPlugin.ts';
import { documentationOptions } from '../../ui/store/documentationOptions.ts';
import type { ContentOptions, DocumentationSelection, DocumentFormat } from './request.ts';
import { createShelf } from './shelf.ts';
import { writeDocumentation } from './writeDocumentation.ts';

/**
 * One shop serves all tests. They spread it into new objects to vary it, so that no test sees the
 * changes of another.
 */
const shop = createShopSource();
const usual = documentationOptions.get(createShopStore().getState());

/**
 * Each part is laid over the defaults of read by its keys, so a wish names only what differs from
 * them.
 */
interface Wish {
  readonly format?: DocumentFormat;
  readonly source?: Partial<DiagramSource>;
  readonly selection?: Partial<DocumentationSelection>;
  readonly options?: Partial<ContentOptions>;
}

/** As its reader gets it. All is chosen, unless told otherwise. */
const read = async ({ format = 'html', ...wish }: Wish = {}) => {
  // The spread is shallow: a given model replaces the shop's as a whole, while a target or layout
  // that isn't given remains the shop's.
  const source = { ...shop, ...wish.source };
  const written = new Map<number, string>();
  // A map stands in for the storage outside of memory. With 2000 characters to a page below, even
  // these small documents get past the first page, and so blocks are also read back and not only
  // taken from the open page.
  const pages = {
    write: async (page: number, content: string) => written.set(page, content),
    read: async (page: number) => written.get(page) ?? '',
  };
  const { buckets = [], collections = [], views = [], diagramViews = [] } = source.model;
  // The same ids serve as objects and as both kinds of diagram views. Relationships aren't among
  // them: they are governed by the switches.
  const all = new Set([...buckets, ...collections, ...views, ...diagramViews].map(({ id }) => id));
  const switches = { modelDiagram: true, modelGraphDiagram: true, relationships: true, graphRelationships: true };
  // The wish comes last, so that it can replace a whole set or turn off a single switch.
  const selection = { objects: all, erDiagramViews: all, graphDiagramViews: all, ...switches, ...wish.selection };
  const { texts: printed } = await writeDocumentation({
    format,
    shelf: createShelf(pages, 2000),
    pictureFolder: 'pictures',
    source,
    selection,
    options: { ...usual, ...wish.options },
    printedOn: 'today',
  });
  let text = '';
  for await (const part of printed) text += part;
  // Markdown is turned into HTML first, so that the same selectors work for every format. The text
  // for a PDF is parsed as HTML as it is.
  const document = new DOMParser().parseFromString(
    format === 'md' ? marked.parse(text, { async: false }) : text,
    'text/html',
  );
  const find = (selector: string) => [...document.querySelectorAll(selector)];
  const texts = (selector: string) => find(selector).map(({ textContent }) => textContent.trim());
  // Cells are joined by bars, empty ones included: "city|string|✓||" has five cells, of which the
  // last two are empty. A row of details has just two, the first of them empty.
  const rows = (selector: string) =>
    find(`${selector} tbody tr`).map((row) => [...row.children].map(({ textContent }) => textContent.trim()).join('|'));
  return { text, document, find, texts, rows };
};

/**
 * Without the diagram of the whole model, only the pictures of its parts are left to count.
 * Options can be set beside this wish, but another source or selection would replace the one in
 * here.
 */
const withModel = (model: Model): Wish => ({ source: { model }, selection: { modelDiagram: false } });

test.each(['html', 'pdf', 'md'] as const)(
  'in %s, each link has its place, and the contents count as the headings do',
  async (format) => {
    const { text, document, find } = await read({ format, options: { properties: 'ALL', sepContDiag: true } });
    // In HTML the id is on the heading itself. In Markdown it is on an element in a paragraph of
    // its own, and the heading is what follows that paragraph.
    const getHeading = (link: Element) => {
      const place = document.getElementById(link.getAttribute('href')?.slice(1) ?? '');
      return format === 'md' ? place?.parentElement?.nextElementSibling : place;
    };
    // The number is all before the first blank: "3.1.1 customers" gives "3.1.1".
    const numberOf = (element?: Element | null) => element?.textContent.split(' ')[0];
    const entries = find('li a[href^="#"]');

    expect(entries.map(({ textContent }) => textContent).join(', ')).toBe(
      '1. Model, 2. ER Diagram Views, 2.1 overview, 3. Databases, 3.1 sales, 3.1.1 customers, 3.1.2 orders, 3.2 archive, ' +
        '4. Views, 4.1 openOrders, 5. Relationships, 5.1 places, 6. Model Definitions, 6.1 money',
    );
    // Each entry has to lead to a heading with its own number, so a link to the wrong place fails
    // even if that place exists.
    expect(entries.map(getHeading).map(numberOf)).toEqual(entries.map(numberOf));
    // This covers the links in the text as well, not only those in the contents.
    expect(find('a[href^="#"]').filter((link) => !getHeading(link))).toEqual([]);
    expect(new Set(find('[id]').map(({ id }) => id)).size).toBe(find('[id]').length);
    // A second run gives the very same text, so no counter or id may carry over from one document
    // to the next.
    expect((await read({ format, options: { properties: 'ALL', sepContDiag: true } })).text).toBe(text);
  },
);

test.each(['html', 'md'] as const)('in %s, markup in a model does nothing', async (format) => {
  // Has something for each place where a name might break out: the end of a style sheet and of a
  // picture, a tag, an entity, emphasis, a link, a bar within backticks, and addresses that a
  // parser would link by itself.
  const name =
    '</style></svg><b id="x">&amp; *a* | [b](javascript:c) `d\\|<u>` www.c.example https://c.example c@c.example';
  // Here Markdown counts, so the bold text must survive while the tags, the script address and the
  // image must not. The escaped exclamation mark stands before a link, which must not turn into an
  // image, and the fence of tildes holds backticks that could end a fence made of them.
  const description = `**bold** <b onclick="x">\n\n<script>x</script>\n\n[a](javascript:x) ![b](https://a.example/b.png) \\![c](https://a.example)\n\n# big\n\n- \`\\|<u>\`\n\n  ~~~\n  \`\`\`\n  <u>\n  ~~~`;
  const item = entity('"><b>', [field('f', 'string', { name, description, pattern: name })], {
    collectionName: name,
    description,
  });
  const { find, texts } = await read({ format, source: { model: modelOf([item], { modelName: name }) } });

  // None of these elements may come out of the model. Links to a.example are missing from the list
  // because the description asks for them; c.example is only in the name, where an address has to
  // stay text.
  expect(
    find(
      'b, u, #x, [onclick], [href^="javascript"], [href*="c.example"], img:not([src^="data:"], [src^="pictures/image-"]), main script, p script',
    ),
  ).toEqual([]);
  // The heading equals the name to the letter, so escaping may neither lose a character nor show
  // one twice; even "&amp;" is read as those five characters.
  expect(texts('h1')).toEqual([name]);
  expect(texts('td')).toContain(name);
  // The filter drops other strong texts, such as the "big" that was a heading in the description.
  expect(texts('strong').filter((text) => text === 'bold')).toHaveLength(3);
});

test.each(['html', 'md'] as const)('in %s, a comment that was wrapped by hand flows', async (format) => {
  const description = 'Wrapped\nby hand.\n\nA new paragraph.';
  const { text } = await read({ format, ...withModel(modelOf([entity('people', [], { description })])) });

  // The paragraph may end in three ways: with a <br> in a Markdown cell, with an empty line on a
  // Markdown page, and with a new p element in HTML. The hand-made break may stay a line break in
  // HTML, where it shows as a blank.
  expect(text).toMatch(/Wrapped\sby hand\.(<br>|\n\n|<\/p>\s*<p>)A new paragraph\./);
});

/**
 * The city has a technical name and a length, for which the table has no columns, and is required,
 * for which it has one.
 */
const address = field('address', 'document', {
  properties: [field('city', 'string', { code: 'CITY', required: true, minLength: 2 })],
});
const tags = field('tags', 'array', { properties: [itemOf('tag', 'string')] });
const people = modelOf([entity('people', [address, tags])]);

test('nested fields are rows of one table, each with what it has beyond the columns', async () => {
  const { rows } = await read(withModel(people));

  // Only the city has a second row, and being required isn't repeated there. The item of the array
  // goes by its position, not by the name "tag".
  expect(rows('.fields')).toEqual([
    'address|document|||',
    'city|string|✓||',
    '|Technical name CITY Min length 2',
    'tags|array|||',
    '[0]|string|||',
  ]);
});

test('what holds the fields of one of several types is called by that type', async () => {
  const parts = { type: 'document', childType: 'multipleDocument', properties: [field('city', 'string')] };
  const payer = field('payer', 'multiple', {
    multipleTypes: [field('null', 'null'), field('document', 'document')],
    properties: [field('properties', 'document', parts)],
  });
  const { rows } = await read(withModel(modelOf([entity('orders', [payer])])));

  // The bars with blanks around them belong to the cell with the types, so the first row also has
  // five cells.
  expect(rows('.fields')).toEqual(['payer|null | document|||', 'properties|document|||', 'city|string|||']);
});

// The model has four fields, two of them complex: address with its city, and tags with its item. A
// limit of 2 therefore still lets both complex ones have a tree, and 1 gives none. With "ALL",
// four fields are more than a limit of 3, so only the picture of the entity is left.
test.each<[Partial<ContentOptions>, readonly string[]]>([
  [{}, ['people', 'address', 'tags']],
  [{ entityDiagrams: false, maxNumberOfAttributeTreeViewComplexType: 2 }, ['address', 'tags']],
  [{ maxNumberOfAttributeTreeViewComplexType: 1 }, ['people']],
  [{ attributeTreeView: 'ALL' }, ['people', 'address', 'address.city', 'tags', 'tags[0]']],
  [{ attributeTreeView: 'ALL', maxNumberOfAttributeTreeViewAll: 3 }, ['people']],
  [{ attributeTreeView: 'NONE', sepContDiag: true }, ['sales', 'people']],
])('the pictures with %o', async (options, titles) => {
  const { find } = await read({ ...withModel(people), options });

  expect(find('figure').map((figure) => figure.getAttribute('aria-label'))).toEqual(titles);
});

test('a diagram view says what a person has noted about it', async () => {
  const [view] = shop.model.diagramViews ?? [];
  const { text } = await read({
    source: { model: { ...shop.model, diagramViews: [{ ...view!, comments: 'For the sales team' }] } },
  });
  expect(text).toContain('For the sales team');
});

test('views have a list of their own beside the tables, in their container and in diagram views', async () => {
  const views = [{ id: 'v', name: 'v', bucketId: 'sales', viewOn: 't', properties: [], description: 'of a month' }];
  // The diagram view names the view before the table, yet the list of tables is expected first.
  const diagramViews = [{ id: 'd', name: 'd', entities: ['v', 't'] }];
  const tables = [entity('t', [], { description: 'of all' })];
  const { texts, rows } = await read(withModel(modelOf(tables, { views, diagramViews })));
  expect(texts('.caption').filter((text) => text !== 'Properties')).toEqual([
    'Collections',
    'Views',
    'Collections',
    'Views',
  ]);
  expect(rows('.caption + .list')).toEqual(['t|of all', 'v|of a month', 't|of all', 'v|of a month']);
});

test('a definition that holds itself ends, and references lead to it', async () => {
  // The path leads by ids from the model through its definitions to the part, whose inner field
  // then refers to the part again.
  const reference = (id: string) =>
    field(id, 'reference', { refType: 'model', ref: 'part', refIdPath: ['model', 'definitions', 'part'] });
  const part = field('part', 'document', { properties: [reference('inner')] });
  const definitions = { id: 'definitions', type: 'definitions', properties: [part] } as const;
  const { texts } = await read(withModel(modelOf([entity('things', [reference('outer')])], { definitions })));

  // The exact number matters: following the circle one round further would add links.
  expect(texts('.fields a[href="#part"]')).toEqual(['→\u00a0part', '→\u00a0part', '→\u00a0part', '→\u00a0part']);
});

test("an entity's own definitions have their places in the contents, and say fields by their names", async () => {
  const street = field('streetId', 'string', { name: 'street' });
  // The dependency holds the id "streetId", while the reader has to see the name "street".
  const town = field('townId', 'string', { name: 'town', dependencies: ['streetId'] });
  const address = field('address', 'document', { properties: [street, town] });
  const definitions = { id: 'own', type: 'definitions', properties: [address] } as const;
  const home = field('home', 'reference', { refType: 'internal', ref: 'address', refIdPath: ['a', 'own', 'address'] });
  const { texts, rows } = await read({
    ...withModel(modelOf([{ ...entity('a', [home]), definitions }])),
    options: { properties: 'NOT_EMPTY' },
  });

  // One link comes from the contents, with a number before the name, and one from the field that
  // refers to the definition, with an arrow.
  expect(texts('a[href="#address"]')).toEqual([expect.stringMatching(/ address$/), '→\u00a0address']);
  expect(texts('[id="address"]')).toEqual([expect.stringMatching(/Definition address$/)]);
  expect(rows('.fields').join()).toMatch(/Dependencies street/);
});

test("a view's field is known by the definition of the field that it shows", async () => {
  const definitions = { id: 'definitions', type: 'definitions', properties: [field('money', 'string')] } as const;
  // Two steps lead to the type: from the view's field to the price of the table, and from there to
  // the definition of money. The description is only given at the table's field, and still has to
  // appear at the view's.
  const shown = field('a', 'reference', { refType: 'collectionReference', refIdPath: ['prices', 'price'] });
  const views = [{ id: 'v', name: 'v', viewOn: 'prices', properties: [shown] }];
  const { rows } = await read(
    withModel(
      modelOf([entity('prices', [referTo('money', 'price', { refDescription: 'net' })])], { definitions, views }),
    ),
  );

  expect(rows('.fields')).toEqual(['price|→\u00a0money|||net', 'a|→\u00a0money|||net']);
});

test('a tree marks the last item of an array that may have more', async () => {
  // Takes the first items of "abc", so a count of 3 gives three items, with ids such as "threea".
  const array = (id: string, count: number, additionalItems: boolean) =>
    field(id, 'array', {
      additionalItems,
      properties: [...'abc'].slice(0, count).map((item) => itemOf(id + item, 'string')),
    });
  const model = modelOf([entity('lists', [array('one', 1, true), array('three', 3, true), array('closed', 1, false)])]);
  const { texts } = await read({ ...withModel(model), options: { attributeTreeView: 'NONE' } });

  // A star marks a single item that may be repeated, a plus the last of several, and a closed
  // array has no mark. Trees for single fields are turned off, as they would show the same items
  // again.
  expect(texts('svg text').filter((text) => /^\[\d/.test(text))).toEqual(['[0]*', '[0]', '[1]', '[2]+', '[0]']);
});

test('a derived field leads to the definition that came with it, by the name that this has in the model', async () => {
  const { model: derived } = deriveOrUpdate({ target: shop.target, model: modelOf([]) });
  const { definitions } = derived;
  // All definitions are renamed after deriving, so a link that still used the name from the time
  // of deriving would not be found below.
  const properties = definitions?.properties?.map((definition) => ({ ...definition, name: 'place' }));
  const model = { ...derived, definitions: definitions && { ...definitions, properties } };
  const { find, texts } = await read({ ...withModel(model), options: { attributeTreeView: 'NONE' } });
  // The table has a no-break space behind the arrow, the picture an ordinary one.
  const link = find('.fields a').find(({ textContent }) => textContent === '→\u00a0place');

  expect(texts(`[id="${link?.getAttribute('href')?.slice(1)}"]`)).toEqual([expect.stringContaining('place')]);
  // The definition itself refers to the one of the source.
  expect(texts('svg text')).toEqual(expect.arrayContaining(['→ place', '→ address']));
});

test('a field that another file defines tells which, and what that says of it', async () => {
  const code = { ...field('code', 'string', { maxLength: 3 }), link: 'money.json', fieldRelativePath: '#/code' };
  const externalDefinitions = { id: 'external', type: 'definitions', properties: [code] } as const;
  const currency = field('currency', 'reference', {
    refType: 'external',
    ref: 'code',
    refIdPath: ['model', 'external', 'code'],
  });
  const { rows } = await read(withModel(modelOf([entity('prices', [currency])], { externalDefinitions })));

  // The file and the path within it are joined into one address, and the length comes from the
  // definition, since the field itself has none.
  expect(rows('.fields')).toEqual(['currency|→\u00a0code|||', '|$ref money.json#/code Max length 3']);
});

test('each tab of an entity stands once, and indexes and sharding also without properties', async () => {
  // The key holds only the id of the city, and has to be printed with its path, address.city.
  const indexes = [
    { id: 'i', name: 'by city', key: [{ keyId: 'city', type: 'descending' }], unique: true, sparse: false },
  ];
  const model = modelOf([entity('people', [address], { indexes, sharding: { key: 'by city' }, collectionUsers: [] })]);
  const options = { properties: 'NONE', entityDiagrams: false, attributeTreeView: 'NONE' } as const;
  const { texts, rows } = await read({ ...withModel(model), options });

  // The empty list of users gets no heading, and sparse, being false, no row. Both results are
  // compared at once, so that a failure shows the headings beside the rows.
  expect([texts('.part > .documentation-header'), rows('.properties')]).toEqual([
    ['1.1.1.1 people Fields', '1.1.1.2 people Indexes', '1.1.1.2.1 Indexes by city', '1.1.1.3 people Sharding'],
    ['Index name|by city', 'Activated|true', 'Key|address.city (descending)', 'Unique|true', 'Shard key|by city'],
  ]);
});

test("the indexes of a plugin's tables stand there without properties, too, but not their checks", async () => {
  const lists = {
    Indxs: [{ id: 'i', indxName: 'by_city', isActivated: true, indxKey: [{ keyId: 'city', type: 'ascending' }] }],
    chkConstr: [{ id: 'c', chkConstrName: 'has_city', constrExpression: "city <> ''" }],
  };
  const model = modelOf([entity('people', [field('city', 'varchar')], lists)], {
    appTarget: exampleTarget.target.link,
  });
  const options = { properties: 'NONE', entityDiagrams: false, attributeTreeView: 'NONE' } as const;
  const whole = withModel(model);
  // The source is spread once more, because a source with the target alone would replace the one
  // that holds the model.
  const { texts } = await read({ ...whole, source: { ...whole.source, target: exampleTarget }, options });

  expect(texts('.part > .documentation-header')).toEqual([
    '1.1.1.1 people Columns',
    '1.1.1.2 people Indexes',
    '1.1.1.2.1 Index by_city',
  ]);
});

test('only what is chosen is there: a relationship goes with its child, and a link to what is missing is a text', async () => {
  const only = async (id: string) => read({ selection: { objects: new Set([id]), modelDiagram: false } });
  const orders = await only('orders');
  const customers = await only('customers');

  // Without customers as a chosen child, their document has no chapter of relationships, so the
  // definitions move up from 4 to 3. The diagram view stays in both, since only the objects were
  // narrowed.
  expect(orders.texts('nav .object')).toEqual(['1.1 overview', '2.1.1 orders', '3.1 places', '4.1 money']);
  expect(customers.texts('nav .object')).toEqual(['1.1 overview', '2.1.1 customers', '3.1 money']);
  // The other end of the relationship is still named in a cell, but without a link, as its section
  // doesn't exist.
  expect([orders.texts('td').includes('customers'), orders.find('a[href="#customers"]')]).toEqual([true, []]);
});

test('what is left out is in no diagram, in whichever it stood', async () => {
  const only = (...ids: readonly string[]) => ({
    selection: { objects: new Set(ids) },
    options: { sepContDiag: true },
  });
  const orders = await read(only('orders'));
  const graph = await read({ ...only('Film', 'Studio'), source: { ...films, target: networkTarget } });
  const nothing = await read(only());

  // Sets are compared because names may stand in several diagrams. Trees are left out, as they
  // would add the names of their nodes.
  expect(new Set(orders.texts('figure:not(.tree) text'))).toEqual(
    new Set(['sales', 'orders', 'orderId', 'buyer', 'oid', 'PK', 'FK', 'note']),
  );
  // ACTED_IN, which the whole graph has, must be gone along with the end that wasn't chosen.
  expect(new Set(graph.texts('figure.diagram text'))).toEqual(
    new Set(['Film', 'Studio', 'PRODUCED', 'name', 'since', 'text']),
  );
  // Whoever chooses no object wants the diagrams alone.
  expect(nothing.texts('figure.diagram text')).toContain('customers');
});

test('unusual marks are explained once, and the cover says what types are of that come from another database', async () => {
  const model = { ...shop.model, quorvelanMeta: { dialect: 'postgres' } };
  // Both documents have the same model and differ only in the target: the example's names the
  // database it came from on the cover, the shop's doesn't.
  const plainSql = await read({ source: { model, target: exampleTarget } });
  const mongoDb = await read({ source: { model } });

  expect(plainSql.texts('.prose')).toEqual(['RK a key that others refer to · → defined elsewhere']);
  expect(plainSql.texts('.cover dd')).toContain('SQL Server, converted from PostgreSQL');
  expect(mongoDb.text).not.toContain('PostgreSQL');
});

test('a model without objects has no diagram', async () => {
  const { texts } = await read({ source: { model: { ...modelOf([]), buckets: [] } } });

  expect(texts('.documentation-header')).toEqual(['1. Model', '1.1 Properties']);
});

test('on paper, the heading of a chapter stands on the same page as the wide diagram that it begins with', async () => {
  // Only the positions are stretched, not the boxes, which makes the diagrams too wide for an
  // upright page.
  const layout = { ...shop.layout, erd: shop.layout.erd.map((box) => ({ ...box, x: 4 * box.x })) };
  const { texts } = await read({ format: 'pdf', source: { layout }, options: { sepContDiag: true } });

  // The heading of chapter 3 is wide although the diagram belongs to 3.1. On an upright page it
  // would be cut off from it, since a change of the page's kind begins a new page.
  expect(texts('.wide .documentation-header')).toEqual([
    '1.2 Entity Relationship Diagram',
    '3. Databases',
    '3.1 Database sales',
  ]);
});

test('a graph has its own diagram, and its edges have their fields', async () => {
  const { texts } = await read({ source: { ...films, target: networkTarget } });

  // The filter keeps chapter 1 and the first edge, whose sections are numbered below 3.1.
  expect(texts('.documentation-header').filter((text) => /^(1\.|3\.1)/.test(text))).toEqual([
    '1. Model',
    '1.1 Properties',
    '1.2 Entity Relationship Diagram',
    '1.3 Graph Diagram',
    '3.1 Relationship ACTED_IN',
    '3.1.1 ACTED_IN Diagram',
    '3.1.2 ACTED_IN Properties',
    '3.1.3 ACTED_IN Tree Diagram',
    '3.1.4 ACTED_IN Attributes',
  ]);
});

test('a long name stands in the contents so that both its ends can be read', async () => {
  const name = 'fk_room_type_room_type_id_to_rooms';
  const relationships = shop.model.relationships?.map((each) => ({ ...each, name }));
  const { find } = await read(withModel({ ...shop.model, relationships }));

  const [long] = find('nav .long');
  // The name has 34 characters, of which the last 14 are an element of their own. The styles
  // shorten only the first element, so the end stays legible, and both together still give the
  // full name.
  expect([long?.textContent, long?.lastElementChild?.textContent]).toEqual([name, 'pe_id_to_rooms']);
});
