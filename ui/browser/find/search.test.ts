/*
 * Searches the rows of a small example model and compares the ids, lines and sizes that come back
 * with lists written out by hand or worked out in a slower, simpler way. The first tests share one
 * model, its reader and its rows, so findings kept from one search can serve the next. Later ones
 * build models with circular references or random content, where a search that skips or reuses
 * parts could lose a match. Between them stand tests of the expressions themselves: how a text
 * becomes one, how it cuts a name, what it inserts, and what happens when it would run too long.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../../config/builtInTargets.ts';
import { entity, field, modelOf, referTo } from '../../../testing/documentModels.ts';
import { createPicker } from '../../../testing/edits/chance.ts';
import { createRandomModel, listRandomCases } from '../../../testing/edits/createRandomModel.ts';
import { shopModel } from '../../../testing/exampleShop.ts';
import { filterRows } from '../rows/filterRows.ts';
import { getModelRows } from '../rows/modelTree.ts';
import { listRows } from '../rows/rowList.ts';
import { getRowName } from '../rows/rowTexts.ts';
import type { TreeRow } from '../rows/treeRow.ts';
import { findMatchedProperties, noSearch, searchData, type Search } from './search.ts';
import { createSearchExpression, matches, replaceMatches, splitAtMatches } from './searchExpression.ts';

/**
 * The description puts "customer" into a property of "orders" that no name shows. A search among
 * all names must pass it over, while one among properties must find it.
 */
const model = {
  ...shopModel,
  collections: shopModel.collections?.map((entity) =>
    entity.id === 'orders' ? { ...entity, description: 'Paid by the customer' } : entity,
  ),
};
const reader = { target: mongoDbTarget, model, displayName: 'business', enableAbbreviationMode: false } as const;
const rows = getModelRows({ target: mongoDbTarget, model });

/**
 * Takes just the options that differ from an empty search, so each case names what it is about.
 */
const find = (search: Partial<Search>) => searchData(rows, reader, { ...noSearch, ...search });

test('shows what was found with the rows that lead to it', () => {
  const found = find({ text: 'CUSTOMER' });

  // The second value grows by one character per level. The size counts the rows below that are
  // left in the result, not those of the whole tree: "shop" has 4, "customerId" none.
  expect(listRows(found!.rows).map(({ item, lines, size }) => [item.id, lines, size])).toEqual([
    ['shop', '', 4],
    ['sales', '0', 3],
    ['collections', '00', 2],
    ['customers', '000', 1],
    ['customerId', '0000', 0],
  ]);
  expect(found?.exactMatchedItems.map(({ item }) => item.id)).toEqual(['customers', 'customerId']);
  // A text of blanks counts as no search, which gives undefined rather than empty findings.
  expect(find({ text: ' ' })).toBeUndefined();
});

test('what was found before is found again beside what an edit has changed', () => {
  const search = { ...noSearch, text: 'customer' };
  // This search has to run before the edited one, since it fills the findings that are kept for
  // each piece. The model is not part of what they are kept by, so the second search starts from
  // the same ones and must still notice the new name.
  const count = find(search)!.exactMatchedItems.length;
  const collections = model.collections?.map((each) =>
    each.id === 'orders' ? { ...each, collectionName: 'customerOrders' } : each,
  );
  const edited = { ...model, collections };
  const found = searchData(
    getModelRows({ target: mongoDbTarget, model: edited }),
    { ...reader, model: edited },
    search,
  );

  expect(found?.exactMatchedItems.map(({ item }) => item.id)).toContain('orders');
  expect(found?.exactMatchedItems).toHaveLength(count + 1);
});

test('draws the lines between the rows that are left as if there were no others', () => {
  // A dot matches any name with a character in it, so the filtered tree must equal the unfiltered
  // one in keys, lines and sizes.
  const everything = find({ text: '.', isRegExp: true });
  const describe = (list: typeof rows) => listRows(list).map(({ key, lines, size }) => `${key} ${lines} ${size}`);

  expect(describe(everything!.rows)).toEqual(describe(rows));
});

// Case is ignored unless a case says otherwise. As a complete word, "order" fails in "orders" and
// "orderId" because a letter follows. At the beginning it fails in "openOrders", where a letter
// stands before it. The unfinished "order(" gives no expression, and so no rows.
test.each<[Partial<Search>, string[]]>([
  [{ text: 'order', isCompleteWord: true }, []],
  [{ text: 'Order', isCaseSensitive: true }, ['openOrders']],
  [{ text: 'order', position: 'beginning' }, ['orders', 'orderId']],
  [{ text: 'orders', position: 'end' }, ['orders', 'openOrders']],
  [{ text: '^order(s|Id)$', isRegExp: true }, ['orders', 'orderId']],
  [{ text: 'order(', isRegExp: true }, []],
  [{ text: 'oid', category: 'dataTypes' }, ['customerId', 'orderId', 'buyer']],
  [{ text: 'customer', category: 'properties' }, ['orders']],
])('%j finds %j', (search, ids) => {
  // An empty list differs from undefined here: the search took place and found nothing.
  expect(find(search)?.exactMatchedItems.map(({ item }) => item.id)).toEqual(ids);
});

test('whatever the pane shows is found: both names, types by their name, choices, lists, and the model’s own texts', () => {
  const [customers, orders] = model.collections!;
  const [orderId, buyer] = orders!.properties!;
  // These values overwrite those of "buyer", including its type, which is why "string" finds it
  // further down. "bee" stands second in its list, so looking at the first entry would not be
  // enough.
  const said = { code: 'kaeufer', type: 'string', default: 'lion', sample: 'tiger', enum: ['ape', 'bee'] };
  const indexes = [{ id: 'index', name: 'first', comments: 'dog' }];
  const edited = {
    ...model,
    comments: 'zebra',
    collections: [
      customers!,
      { ...orders!, validationLevel: 'moderate', indexes, properties: [orderId!, { ...buyer!, ...said }] },
    ],
  };
  const list = getModelRows({ target: mongoDbTarget, model: edited });
  // The reader needs the edited model as well as the rows. The model's own row carries just what
  // the tree shows, so "zebra" is read from the reader's model.
  const findIds = (text: string, category: Search['category']) =>
    searchData(list, { ...reader, model: edited }, { ...noSearch, text, category })?.exactMatchedItems.map(
      ({ item }) => item.id,
    );
  expect(['lion', 'tiger', 'bee', 'dog', 'moderate', 'zebra'].map((text) => findIds(text, 'properties'))).toEqual([
    ['buyer'],
    ['buyer'],
    ['buyer'],
    ['orders'],
    ['orders'],
    ['shop'],
  ]);
  // The code is a name, which a search among properties leaves out. Among all names it is found
  // although the row shows the other one.
  expect([findIds('kaeufer', 'all'), findIds('string', 'dataTypes')]).toEqual([['buyer'], ['street', 'city', 'buyer']]);
});

test('tells which properties matched', () => {
  const item = model.collections!.find(({ id }) => id === 'orders')!;
  const found = findMatchedProperties(
    reader,
    { item, selection: { category: 'collection', path: ['orders'] }, category: 'collection' },
    /paid/i,
    { ...noSearch, category: 'properties' },
  );

  expect(found.map(({ fieldKeyword }) => fieldKeyword)).toEqual(['description']);
});

test('cuts a name at its matches', () => {
  // The empty text before the first match is left out, so the parts begin with the match itself.
  expect(splitAtMatches('orders of order', createSearchExpression({ ...noSearch, text: 'ORDER' }))).toEqual([
    { text: 'order', isMatch: true },
    { text: 's of ', isMatch: false },
    { text: 'order', isMatch: true },
  ]);
  // An expression that matches nothing at each position still cuts the text there, but its empty
  // matches are dropped. The loop must also get past them to the end.
  expect(splitAtMatches('ab', /(?:)/g)).toEqual([
    { text: 'a', isMatch: false },
    { text: 'b', isMatch: false },
  ]);
});

test('an expression that would search for years finds nothing', () => {
  const expression = createSearchExpression({ ...noSearch, text: '(x+x+)+y', isRegExp: true })!;
  // The name begins with "xxy", which matches at once. The 60 letters after the blank have no "y"
  // behind them, so the nested repetitions would try a huge number of ways to divide them.
  const name = `xxy ${'x'.repeat(60)}`;

  expect([matches(expression, name), matches(expression, name.slice(3))]).toEqual([true, false]);
  // The cut needs all matches, and looking for the next one after "xxy" is given up. The name then
  // stays whole, without even its first match.
  expect(splitAtMatches(name, expression)).toEqual([{ text: name, isMatch: false }]);
});

// "price " keeps its blank and so finds nothing in this text. In the fifth case there are three
// groups: "$4" has none and stays as typed, while "$20" is read as group 2 followed by a 0, which
// gives "US0". A group that took no part, as "(x)?" here, inserts nothing.
test.each([
  ['price ', false, 'cost', 'price, US price'],
  [', ', false, '; ', 'price; US price'],
  ['price', false, '$&1', '$&1, US $&1'],
  ['price', true, '$&1', 'price1, US price1'],
  [String.raw`(\w+), (\w+) (\w+)`, true, '$3$$ $1 $4 $20', 'price$ price $4 US0'],
  ['(x)?price', true, '[$1]', '[], US []'],
])('%s (as an expression: %s) becomes %s', (text, isRegExp, replacement, expected) => {
  const expression = createSearchExpression({ ...noSearch, text, isRegExp })!;
  expect(replaceMatches('price, US price', expression, { replacement, isRegExp })).toBe(expected);
});

// Case is ignored by default, so "-i" shows that the flags in the text outdo the option. They are
// cut off before the rest is wrapped in a group.
test.each([
  ['(?i)PRICE', 'iu'],
  ['(?-i)PRICE', 'u'],
  ['(?s-i)PRICE', 'su'],
])('%s searches with the flags that it names', (text, flags) => {
  expect(createSearchExpression({ ...noSearch, text, isRegExp: true })).toEqual(new RegExp('(?:PRICE)', flags));
});

// With the flag "u", a backslash before a hyphen is a syntax error outside a character class.
// Unless it is rewritten, there would be no expression and the name would come back as one part
// without a match.
test.each([
  ['order-id', false],
  [String.raw`^order\-\w+`, true],
])('finds a name with a hyphen by %s', (text, isRegExp) => {
  expect(splitAtMatches('order-id', createSearchExpression({ ...noSearch, text, isRegExp }))).toEqual([
    { text: 'order-id', isMatch: true },
  ]);
});

test('finds all that references show, however many lie between', () => {
  // Each definition refers to those 1, 2 and 5 places further, counted round: definition 11 leads
  // to 0, 1 and 4. The references thus run in circles, and many paths lead to the same definition.
  const definitions = Array.from({ length: 12 }, (_, index) => {
    const references = [1, 2, 5].map((step) =>
      referTo(`definition${(index + step) % 12}`, `${index} and ${step} more`),
    );
    const others = Array.from({ length: 8 }, (_each, place) => field(`${index}_${place}`, 'string'));
    return field(`definition${index}`, 'object', { properties: [...others, ...references] });
  });
  const model = modelOf([entity('orders', [referTo('definition0', 'first'), referTo('definition7', 'second')])], {
    definitions: { id: 'definitions', type: 'definitions', properties: definitions },
  });
  const list = getModelRows({ target: mongoDbTarget, model });
  const keysOf = (found: readonly TreeRow[]) => found.map(({ key }) => key);

  for (const text of ['3_7', '11_', '4 and 5', 'definition4', 'nothing']) {
    const found = searchData(list, { ...reader, model }, { ...noSearch, text });
    // The expected rows come from going through the whole list by name, without reusing anything.
    // For "nothing" both sides are empty.
    const expected = listRows(list).filter(({ item }) => item.name?.includes(text));
    expect(keysOf(found!.exactMatchedItems)).toEqual(keysOf(expected));
  }
});

test.each(listRandomCases(1))('what a search leaves closed holds no match ($link, seed $seed)', ({ target, seed }) => {
  const model = createRandomModel({ target, pick: createPicker(seed) });
  const randomReader = { ...reader, target, model };
  const keysOf = (found: readonly TreeRow[]) => found.map(({ key, lines, size }) => [key, lines, size]);
  // Rows that were made before are searched one by one. So these belong to a copy.
  const everything = getModelRows({ target, model: structuredClone(model) });
  // Rows without a selection are never matches, so their names are no use as search texts.
  const names = listRows(everything).flatMap((row) => (row.selection ? getRowName(randomReader, row) : []));

  // Blank names have to go: a search for one gives undefined, and reading its rows below would
  // throw.
  for (const text of new Set(names.map((name) => name.trim().toLowerCase()).filter(Boolean))) {
    const found = searchData(getModelRows({ target, model }), randomReader, { ...noSearch, text });
    const isMatch = (row: TreeRow): boolean =>
      row.selection !== undefined && getRowName(randomReader, row).toLowerCase().includes(text);
    // The expected side gets a bare test for each row, with no earlier findings and no hint that a
    // match is independent of its place. A match lost in a part that was skipped would show as a
    // missing key or a smaller size.
    expect(keysOf(listRows(found!.rows))).toEqual(keysOf(filterRows(everything, { isMatch }).rows));
  }
});
