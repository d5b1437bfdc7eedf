/*
 * Merges small documents three ways and checks which differences are flagged as conflicts and what
 * the merged model holds. A test builds a base and two changed versions, compareWithBase turns
 * them into a comparison with first decisions, and mergeModels makes a document of both. Where a
 * person's choice matters, decideFor or changePropertyDifference alters the decisions before
 * mergeModels gets them. Ids tie items of the versions together, so a test that moves or renames
 * something has to keep its id. Many tests run with the sides swapped, through mergeBothWays or a
 * loop of their own, because the outcome must not depend on who merges. The helpers declared
 * between the tests are constants that are read only inside test callbacks, which run after the
 * module has been evaluated.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import { withoutItems } from '../../formats/deletion/withoutItems.ts';
import { completeViews } from '../../formats/mongoDb/pipeline/completeViews.ts';
import { updateViews } from '../../formats/mongoDb/pipeline/updateView.ts';
import type { Document } from '../../model/document.ts';
import type { Entity, GroupRow } from '../../model/entity.ts';
import type { Definition, Field, ReferenceDiff } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import { emptyLayout } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { changeField } from '../../modelling/edits/fieldTree.ts';
import { withoutField } from '../../modelling/edits/withoutField.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { modelOfDdl, outlineTables } from '../../testing/exampleDdl.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { shopLayout, shopModel } from '../../testing/exampleShop.ts';
import { getFieldSources, getModelSources } from '../../modelling/lineage/sources.ts';
import { breakAllLinks } from '../../modelling/polyglot/breakLink.ts';
import { getLinks } from '../../modelling/polyglot/links.ts';
import { resolveEntityReferenceDiff } from '../../modelling/references/polyglot.ts';
import { polyglotShop, deriveOrUpdate } from '../../testing/polyglotShop.ts';
import { graphTarget } from '../../testing/unusualTargets.ts';
import { compareModelObjects } from '../visual/compareModels.ts';
import { changePropertyDifference, decideFor } from '../visual/decisions.ts';
import { compareWithBase } from './compareWithBase.ts';
import { followDeletions } from './followDeletions.ts';
import { mergeModels } from './mergeModels.ts';

/**
 * The id of the default field comes from the entity, while its name is the same in all of them:
 * entity('a') has the field aId named id. Relationships and index keys in the tests rely on these
 * ids. The change is spread last, so properties given there replace the default field and don't
 * join it.
 */
const entity = (id: string, change: Partial<Entity> = {}): Entity => ({
  id,
  type: 'object',
  collectionName: id,
  properties: [{ id: `${id}Id`, name: 'id', type: 'string' }],
  ...change,
});
/**
 * The lists that could name tables of the example shop are emptied, so that nothing points to an
 * entity that isn't among the given ones. The rest of the example model stays, definitions
 * included. One and the same layout object goes into the documents, so the versions of a test
 * differ in their layout only if the test changes it itself.
 */
const shopOf = (collections: readonly Entity[]): Document => ({
  model: {
    ...shopModel,
    buckets: [],
    views: [],
    relationships: [],
    diagramViews: [],
    decorativeSymbols: [],
    collections,
  },
  layout: shopLayout,
});

test('what both sides have added, as after a cherry-pick, is in conflict where it differs', () => {
  // The base knows only a, so new and same count as added by both sides under equal ids. The
  // parameter becomes the name of the one field of new, and nothing else differs between the
  // versions.
  const added = (field: string) => [
    entity('a'),
    entity('new', { properties: [{ id: 'newId', name: field, type: 'string' }] }),
    entity('same'),
  ];
  const left = shopOf(added('ours'));
  const right = shopOf(added('theirs'));
  const { comparison } = atOnce(compareWithBase({ target: mongoDbTarget, left, right }, shopOf([entity('a')])));
  // One row is all that is expected. The entity same was added on both sides but is equal, so it
  // isn't listed, and for new the row is that of its field newId, named ours on one side and
  // theirs on the other.
  expect(comparison.differences.map(({ isConflict, item }) => [item.id, isConflict])).toEqual([['newId', true]]);
});

test('so is a field of a relationship that both sides have added', () => {
  const document = shopOf([entity('a'), entity('b')]);
  // The fields of a relationship are in the graph connection that has the same id, so knows must
  // be in both lists. The name goes to the field since alone: the relationship itself is alike on
  // both sides and must not show up as a difference.
  const withRelationship = (name: string): Document => ({
    ...document,
    model: {
      ...document.model,
      relationships: [{ id: 'knows', name: 'knows', parentCollection: 'a', childCollection: 'b' }],
      graphConnections: [{ id: 'knows', name: 'knows', properties: [{ id: 'since', name, type: 'text' }] }],
    },
  });
  const [left, right] = ['since', 'from'].map(withRelationship) as [Document, Document];
  const { comparison } = atOnce(compareWithBase({ target: graphTarget, left, right }, document));
  expect(comparison.differences.map(({ isConflict, item }) => [item.id, isConflict])).toEqual([['since', true]]);
});

test('a field that one person moves from an edge of a graph into a new one is there once, with what another one writes about it', () => {
  const document = shopOf([entity('a'), entity('b')]);
  // The keys are ids of edges, all of them from a to b, and the values are their fields. For {
  // knows: [], likes: [since] } there are two relationships and two graph connections with
  // matching ids, and only likes has a field.
  const withEdges = (edges: Readonly<Record<string, readonly Field[]>>): Document => {
    const relationships = Object.keys(edges).map((id) => ({
      id,
      name: id,
      parentCollection: 'a',
      childCollection: 'b',
    }));
    const graphConnections = relationships.map(({ id }) => ({ id, name: id, properties: edges[id]! }));
    return { ...document, model: { ...document.model, relationships, graphConnections } };
  };
  const since = text('since');
  const described = text('since', { description: 'In years' });
  // The field keeps the id since while it changes from knows to likes, an edge that the base
  // doesn't have. That shared id is what lets the merge see a move and carry the description over,
  // and not a deletion beside an unrelated new field.
  const moved = withEdges({ knows: [], likes: [since] });

  for (const { model } of mergeBothWays(
    withEdges({ knows: [since] }),
    withEdges({ knows: [described] }),
    moved,
    graphTarget,
  ))
    expect(model.graphConnections?.flatMap(({ properties = [] }) => properties)).toMatchObject([described]);
});

test('a field that one person has taken out of an edge stays when the edge goes with its node', () => {
  const since = text('since');
  const period = { id: 'period', name: 'period', type: 'document', properties: [since] };
  // Without an edge, both the relationship and its graph connection are missing, as they are once
  // a node at one end has been deleted. With one, the given field is the only one on the edge
  // knows.
  const shopWith = (nodes: readonly Entity[], edge?: Field): Document => {
    const { model, layout } = shopOf(nodes);
    const ends = { parentCollection: 'a', childCollection: 'b' };
    const relationships = edge ? [{ id: 'knows', name: 'knows', ...ends }] : [];
    const graphConnections = edge ? [{ id: 'knows', name: 'knows', properties: [edge] }] : [];
    return { model: { ...model, relationships, graphConnections }, layout };
  };
  // The left side describes both the node a and the object period on the edge, so both have a
  // change that speaks against deleting them. The right side has deleted a, and the edge with it,
  // but has saved since from the object by putting it into b.
  const left = shopWith([entity('a', { description: 'Needed' }), entity('b')], { ...period, description: 'Needed' });
  const right = shopWith([entity('b', { properties: [since] })]);
  const base = shopWith([entity('a'), entity('b')], period);
  const { comparison, decisions } = atOnce(compareWithBase({ target: graphTarget, left, right }, base));
  const rows = comparison.differences.filter(({ item }) => item.id === 'a');
  // Deciding for the right side accepts the deletion of a. That covers only the rows of a, so
  // followDeletions is run on the new decisions with the same rows to carry the deletion on to
  // what depends on the node, the edge included.
  const deleted = atOnce(followDeletions(comparison, decideFor(decisions, rows, 'right'), rows));

  const { collections, graphConnections } = atOnce(mergeModels(comparison, deleted)).model;
  // The edge is gone although the left side had described the object on it, and since stands in b,
  // where the right side has put it. Had it been treated as a part of the edge, it would have
  // disappeared together with period.
  expect([collections, graphConnections]).toMatchObject([[{ id: 'b', properties: [since] }], []]);
});

test('so is what each side has read from the same database on its own, under other ids', () => {
  const left = shopOf([entity('a', { description: 'ours' }), entity('same')]);
  const right = shopOf([
    entity('x', { collectionName: 'a', description: 'theirs' }),
    entity('y', { collectionName: 'same' }),
  ]);
  // Ids can't pair anything in this case, a and x being the same collection read twice. Matching
  // by business name pairs them through the collection name, and the base is empty, so that both
  // count as added on both sides.
  const request = { target: mongoDbTarget, left, right, options: { matching: 'businessName' } } as const;
  const { comparison } = atOnce(compareWithBase(request, shopOf([])));
  // The row has the id a of the left side, though the right one calls it x. The pair same and y
  // yields no row: different ids alone are not a difference under this matching.
  expect(comparison.differences.map(({ isConflict, item }) => [item.id, isConflict])).toEqual([['a', true]]);
});

test('a table or column that two people have added on their own is there once, and asked about where it differs', () => {
  // The id of the second column depends on its owner, oursMail or theirsMail, but its name is mail
  // on both sides. Only the length, 10 or 20, gives a reason to ask.
  const more = (owner: string, maxLength: number) => ({
    properties: [
      { id: 'aId', name: 'id', type: 'string' },
      { id: `${owner}Mail`, name: 'mail', type: 'string', maxLength },
    ],
  });
  const version = (owner: string, maxLength: number): Document => {
    // Each version also adds a table named new under an id of its own, and a relationship from a
    // to it. The relationship is named after the owner, so it still differs once the two tables
    // are recognized as one.
    const { model, layout } = shopOf([entity('a', more(owner, maxLength)), entity(owner, { collectionName: 'new' })]);
    const ends = { parentCollection: 'a', parentField: [['a', 'aId']], childCollection: owner };
    const relationship = { id: `${owner}Link`, name: owner, ...ends, childField: [[owner, `${owner}Id`]] };
    return { model: { ...model, relationships: [relationship as RelationshipRecord] }, layout };
  };
  // No matching is asked for in the options, so the pairing of oursMail with theirsMail has to
  // come from their equal names and not from a setting, unlike in the test before.
  const request = { target: mongoDbTarget, left: version('ours', 10), right: version('theirs', 20) };
  const { comparison, decisions } = atOnce(compareWithBase(request, shopOf([entity('a')])));
  const { collections, relationships } = atOnce(mergeModels(comparison, decisions)).model;

  // Two tables and not three: ours and theirs have become one. Likewise a has two columns, aId and
  // a single mail, where joining by id alone would give it three.
  expect(collections?.map(({ collectionName, properties }) => [collectionName, properties?.length])).toEqual([
    ['a', 2],
    ['new', 1],
  ]);
  expect(relationships).toHaveLength(1);
  // The rows have the ids of the left side. The table new is not among them, because it is the
  // same on both sides apart from its ids. The link is asked about for its name, ours against
  // theirs.
  expect(comparison.differences.map(({ isConflict, item }) => [item.id, isConflict])).toEqual([
    ['oursMail', true],
    ['oursLink', true],
  ]);
});

test('two people are asked about the keys that they have chosen, and not about what they have changed alike', () => {
  // Exactly one of the three columns is the primary key, so a version with another keyId changes
  // two columns: version('y') turns the flag off in x and on in y. The change goes to the entity
  // and leaves the columns alone.
  const version = (keyId: string, change: Partial<Entity> = {}): Document => {
    const properties = ['x', 'y', 'z'].map((id) => ({ id, name: id, type: 'string', primaryKey: id === keyId }));
    return shopOf([entity('a', { properties, ...change })]);
  };
  const ask = (left: Document, right: Document) =>
    atOnce(compareWithBase({ target: mongoDbTarget, left, right }, version('x'))).comparison.differences.flatMap(
      ({ isConflict, item }) => (isConflict ? item.id : []),
    );

  // From the key x, one side goes to y and the other to z. Taken one by one, y and z were each
  // changed by a single side, yet accepting both would give a key that nobody chose, so both are
  // asked about. The column x lost its flag on both sides alike and is left out.
  expect(ask(version('y'), version('z'))).toEqual(['y', 'z']);
  expect(ask(version('y', { description: 'ours' }), version('y'))).toEqual([]);
  // Both sides rename a to b, and one adds a description. The shared rename is no reason to ask,
  // and it must not draw the description, which only one side has touched, into a conflict either.
  expect(
    ask(version('x', { collectionName: 'b', description: 'ours' }), version('x', { collectionName: 'b' })),
  ).toEqual([]);
});

test('a person is asked where one side has renamed something to what the other side calls a new one', () => {
  const base = shopOf([entity('a')]);
  // The entity a is renamed to b and its field id to key, both under their old ids. These are just
  // the names that the right side gives to things it has newly added, so taking both sides would
  // leave two tables b and two fields key.
  const left = shopOf([entity('a', { collectionName: 'b', properties: [{ id: 'aId', name: 'key', type: 'string' }] })]);
  const right = shopOf([
    entity('a', {
      properties: ['id', 'key'].map((name) => ({ id: name === 'id' ? 'aId' : name, name, type: 'string' })),
    }),
    entity('b'),
  ]);
  const { comparison } = atOnce(compareWithBase({ target: mongoDbTarget, left, right }, base));
  // The renamed item and the new one are both flagged, since either may have to give way: a and b
  // for the tables, aId and key for the fields. Neither side has changed the same item as the
  // other, so the conflict comes from the names alone.
  expect(comparison.differences.map(({ isConflict, item }) => [item.id, isConflict])).toEqual([
    ['a', true],
    ['aId', true],
    ['key', true],
    ['b', true],
  ]);
});

test('nobody is asked about a name that one person has given twice, whoever merges', () => {
  // One person has renamed a to b and also added another b, so the name is doubled within that
  // version already. The other has added the same b under the same id and left a as it was. The
  // clash is not the product of the merge, which is why it isn't asked about.
  const [base, one, other] = [
    [entity('a')],
    [entity('a', { collectionName: 'b' }), entity('b')],
    [entity('a'), entity('b')],
  ].map((each) => shopOf(each));
  expect(mergeBothWays(base!, one!, other!).map(({ conflicts }) => conflicts)).toEqual([[], []]);
});

test('each side’s changes are taken from it, and only what both have changed is in conflict', () => {
  const base = shopOf(['a', 'b', 'c', 'd', 'e'].map((id) => entity(id)));
  // Renames a, deletes b, adds own, describes d, deletes e.
  const left = shopOf([
    entity('a', { collectionName: 'A' }),
    entity('c'),
    entity('d', { description: 'ours' }),
    entity('own'),
  ]);
  // Describes a, deletes c, adds other, describes d and e.
  const right = shopOf([
    entity('a', { description: 'theirs' }),
    entity('b'),
    entity('d', { description: 'theirs' }),
    entity('e', { description: 'theirs' }),
    entity('other'),
  ]);
  const { comparison, decisions } = atOnce(compareWithBase({ target: mongoDbTarget, left, right }, base));
  const { model } = atOnce(mergeModels(comparison, decisions));

  // Only d and e were touched by both in a way that can't be joined: d has two descriptions, and e
  // is deleted on one side and described on the other. Both sides changed a as well, but one its
  // name and the other its description.
  expect(comparison.differences.filter(({ isConflict }) => isConflict).map(({ item }) => item.id)).toEqual(['d', 'e']);
  // Until somebody decides, d takes the description of the right side, and e stays because one
  // side still needs it. The entities b and c are gone, as each was deleted by one side and left
  // alone by the other. Of the two additions at the end, other comes before own, the smaller id
  // first.
  expect(model.collections?.map(({ id, collectionName, description }) => [id, collectionName, description])).toEqual([
    ['a', 'A', 'theirs'],
    ['d', 'd', 'theirs'],
    ['e', 'e', 'theirs'],
    ['other', 'other', undefined],
    ['own', 'own', undefined],
  ]);
});

test('the boxes of a table that one or both have changed are fitted to it', () => {
  // The field ids become both the columns and their names. The entity b is the same in all
  // versions, which makes it the counterexample: only a may be listed as fitted.
  const shopWith = (fields: readonly string[], change: Partial<Entity> = {}) =>
    shopOf([entity('a', { properties: fields.map((id) => text(id)), ...change }), entity('b')]);
  const base = shopWith(['x']);
  const derived = shopWith(['x'], { referenceDiff: { properties: [text('y')] } });
  // The three pairs differ in who has changed the table: both have, one has while the other only
  // adds a diagram view, and one has through its referenceDiff and not through its properties. The
  // last shows that a change inside a reference counts as well.
  for (const [one, other] of [
    [shopWith(['x', 'y']), shopWith(['x', 'z'])],
    [shopWith(['x', 'y']), withView(base, ['a'])],
    [derived, withView(base, ['a'])],
  ] as const)
    for (const { layout } of mergeBothWays(base, one, other)) expect(layout.expandCollections).toEqual(['a']);
});

test('what two people add or move to one place stands there in the same order, whoever merges', () => {
  // One string feeds two lists, since every column id also makes an entity: id x b gives the
  // columns id, x, b and the entities ids, xs, bs behind a. With the separate string for the
  // indexes, a case tests the order of three kinds of siblings.
  const shopWith = (columns: string, indexes: string): Document => {
    const ids = columns.split(' ');
    const properties = ids.map((id) => ({ id, name: id, type: 'string' }));
    const keys = indexes.split(' ').map((id) => ({ id, name: id, key: [{ keyId: 'id', type: 'ascending' }] }));
    return shopOf([entity('a', { properties, indexes: keys }), ...ids.map((id) => entity(`${id}s`))]);
  };
  const listAll = ({ collections = [] }: Document['model']) =>
    [collections[0]?.properties, collections[0]?.indexes as readonly { readonly id: string }[], collections].map(
      (items) => items?.map(({ id }) => id).join(' '),
    );

  // In the first case both add behind id, one x b and the other c y. The runs are compared by
  // their first ids and stay whole: c is smaller than x, so c y comes before x b, although b alone
  // would sort before c. In the second case the moved m and the added z meet at the end, and m is
  // smaller.
  for (const [base, one, other, both] of [
    [
      shopWith('id', '1'),
      shopWith('id x b', '1 x'),
      shopWith('id c y', '1 c'),
      ['id c y x b', '1 c x', 'a ids cs ys xs bs'],
    ],
    // One has moved the first to the end, where the other one adds another.
    [
      shopWith('m id n', '3 1 2'),
      shopWith('id n m', '1 2 3'),
      shopWith('m id n z', '3 1 2 4'),
      ['id n m z', '1 2 3 4', 'a ids ns ms zs'],
    ],
  ] as const)
    expect(mergeBothWays(base, one, other).map(({ model }) => listAll(model))).toEqual([both, both]);
});

test('where both have moved fields of one entity, each stands where it was put', () => {
  // The string is split into letters, each of which is a field whose id and name are that letter.
  // Versions made of the same letters therefore differ in nothing but the order.
  const shopWith = (order: string) => shopOf([entity('a', { properties: [...order].map((id) => text(id)) })]);
  const orderOf = ({ collections }: Document['model']) =>
    collections?.[0]?.properties?.map(({ name }) => name).join('');

  // Neighbours that have changed places, at both ends, and one that went from the first place to the last.
  for (const [one, other, both] of [
    ['bacdef', 'abcdfe', 'bacdfe'],
    ['bcdefa', 'abdcef', 'bdcefa'],
  ] as const) {
    // For the second pair, bcdefa puts a at the end and abdcef swaps c and d. Doing both to abcdef
    // gives bdcefa. The moves concern different fields, so no conflicts are expected beside the
    // order, whichever version is on the left.
    const merged = mergeBothWays(shopWith('abcdef'), shopWith(one), shopWith(other));
    expect(merged.map(({ model, conflicts }) => [orderOf(model), conflicts])).toEqual([
      [both, []],
      [both, []],
    ]);
  }
});

test('what only one side has deleted, and the other needs, keeps its relationships', () => {
  const link: RelationshipRecord = {
    id: 'link',
    name: 'link',
    relationshipType: 'Foreign Key',
    parentCollection: 'b',
    parentField: [['b', 'bId']],
    childCollection: 'a',
    childField: [['a', 'aId']],
  };
  // The link is set on a whole document because shopOf empties the relationships. A version made
  // by shopOf alone therefore lacks it, just as it would after its table or field was deleted.
  const withLink = ({ model, layout }: Document): Document => ({ model: { ...model, relationships: [link] }, layout });
  const base = withLink(shopOf([entity('a'), entity('b')]));
  const needing = withLink(shopOf([entity('a'), entity('b', { description: 'Needed' })]));

  // Deleting b has taken the link along on that side, while the other side has only described b
  // and left the link untouched. As b is kept, the link has to come back with it, and the question
  // is asked once, for b, not for the relationship as well.
  for (const { model, conflicts } of mergeBothWays(base, needing, shopOf([entity('a')])))
    expect([model.relationships?.map(({ id }) => id), conflicts]).toEqual([['link'], ['b']]);

  // A changed line needs what it joins.
  const renamed = { ...base, model: { ...base.model, relationships: [{ ...link, name: 'buys' }] } };
  // Nobody has changed b this time, only the name of the link. That is enough to keep b, since a
  // link without its parent table would lead nowhere. The conflict is still reported at b, the
  // thing that was deleted.
  for (const { model, conflicts } of mergeBothWays(base, renamed, shopOf([entity('a')])))
    expect([model.relationships?.map(({ name }) => name), conflicts]).toEqual([['buys'], ['b']]);

  const needingField = withLink(
    shopOf([entity('a'), entity('b', { properties: [{ id: 'bId', name: 'key', type: 'string' }] })]),
  );
  const withoutField = shopOf([entity('a'), entity('b', { properties: [] })]);
  // The same rule holds one level deeper: the field bId, which the link uses, is renamed by one
  // side and deleted by the other. The table stays on both sides, so the conflict is at the field.
  for (const { model, conflicts } of mergeBothWays(base, needingField, withoutField))
    expect([model.relationships?.map(({ id }) => id), conflicts]).toEqual([['link'], ['bId']]);
});

test('a column that only one side has dropped keeps its place in keys, indexes and views, unless a person drops it', async () => {
  // The column y is used in as many places as possible: second in the primary key that a foreign
  // key of b refers to, first in a unique key and in an index, and shown by a view. Dropping it
  // has to change them all, and keeping it has to leave them all whole.
  const model = await modelOfDdl(`
    CREATE TABLE a (x int, y int, z int, PRIMARY KEY (x, y), UNIQUE (y, z));
    CREATE TABLE b (x int, y int, CONSTRAINT fk FOREIGN KEY (x, y) REFERENCES a (x, y));
    CREATE INDEX i ON a (y, z);
    GO
    CREATE VIEW v AS SELECT x, y FROM a;`);
  const table = model.collections![0]!;
  // The path leads to y, the second column of the first table. One side describes it and the other
  // drops it, so that the column itself is in conflict while the keys, the index and the view have
  // changed only as a consequence.
  const path = [table.id, table.properties![1]!.id];
  const edited = changeField(model, path, (field) => ({ ...field, description: 'Needed' }));
  const dropped = withoutField({ target: exampleTarget, model }, path);
  // Two models are compared by text lines, such as shown x for a column of the view. The outline
  // leaves out the description that one side adds, so what is compared is the structure around the
  // column.
  const outline = (each: Model) => [
    ...outlineTables(each),
    ...each.views!.flatMap(({ properties = [] }) => properties.map(({ name }) => `shown ${name}`)),
  ];

  const [base, one, other] = [model, edited, dropped].map((each) => ({ model: each, layout: emptyLayout }));
  for (const sides of [
    { left: one!, right: other! },
    { left: other!, right: one! },
  ]) {
    const { comparison, decisions } = atOnce(compareWithBase({ target: exampleTarget, ...sides }, base!));
    const row = comparison.differences.find(({ isConflict }) => isConflict)!;
    // The row of the conflict has no left item where the left side has dropped the column, so the
    // side without an item is the one that stands for dropping. Choosing it by position would be
    // wrong in one of the two rounds of the loop.
    const dropping = decideFor(decisions, [row], row.left ? 'right' : 'left');
    // With the first decisions the column has all its places back, and with the deletion chosen
    // nothing of it remains in them. Both results come from one comparison, so the consequences
    // have to follow the decision and must not be settled while comparing.
    expect(outline(atOnce(mergeModels(comparison, decisions)).model)).toEqual(outline(edited));
    expect(outline(atOnce(mergeModels(comparison, dropping)).model)).toEqual(outline(dropped));
  }
});

test('so does a field of an object that only one side has dropped', () => {
  const address: Field = { id: 'address', name: 'address', type: 'document', properties: [text('city')] };
  // The second part of the index is city, a field inside the object address. Dropping the object
  // as a whole takes away this part too, although the path of the deletion doesn't name city.
  const key = [{ keyId: 'aId' }, { keyId: 'city' }];
  const { model, layout } = shopOf([entity('a', { properties: [text('aId'), address], indexes: [{ id: 'i', key }] })]);
  const edited = changeField(model, ['a', 'address', 'city'], (field) => ({ ...field, description: 'Needed' }));
  const dropped = withoutField({ target: mongoDbTarget, model }, ['a', 'address']);
  const [base, one, other] = [model, edited, dropped].map((each) => ({ model: each, layout }));

  // The comparison is exact, so the index must again have both parts, aId and city, in their old
  // order, and the address must hold the described city.
  for (const merged of mergeBothWays(base!, one!, other!)) expect(merged.model.collections).toEqual(edited.collections);
});

test('a column that only one side has dropped stays for a new or changed index, also where an index had it before', () => {
  // An index without a name is enough: it is recognized by its id, and its key has aId as the only
  // part. Without that field nothing of the index would be left.
  const index = (id: string) => ({ id, key: [{ keyId: 'aId' }] });
  const base = shopOf([entity('a', { indexes: [index('i')] })]);
  const indexed = shopOf([entity('a', { indexes: [index('i'), index('new')] })]);
  const dropped = { ...base, model: withoutField({ target: mongoDbTarget, model: base.model }, ['a', 'aId']) };

  // The index i had the field in the base already, so losing it there would be a mere consequence
  // of the deletion. The index new is an addition that needs the field, and that puts aId in
  // conflict and keeps it.
  for (const { conflicts, model } of mergeBothWays(base, indexed, dropped))
    expect([conflicts, model.collections]).toEqual([['aId'], indexed.model.collections]);

  // The id stays i and only the direction of the key changes, so one side has edited an existing
  // index while the other has lost it through the dropped field. A changed index needs its field
  // as much as a new one.
  const turned = shopOf([entity('a', { indexes: [{ id: 'i', key: [{ keyId: 'aId', type: 'descending' }] }] })]);
  for (const { conflicts, model } of mergeBothWays(base, turned, dropped))
    expect([conflicts, model.collections]).toEqual([['aId'], turned.model.collections]);
});

test('an index that one person deletes and the other one changes is asked about, unless that dropped a column or the table', () => {
  const shopWith = (...indexes: readonly GroupRow[]) =>
    shopOf([entity('a', { properties: [text('x'), text('y')], indexes })]);
  const index = { id: 'i', name: 'i', key: [{ keyId: 'x' }, { keyId: 'y' }] };
  const base = shopWith(index);
  const deleted = shopWith();
  // Dropping x through withoutField also takes it out of the key of the index. On this side the
  // index has thus changed too, but only because of the column, and nobody has edited it.
  const dropped = { ...base, model: withoutField({ target: mongoDbTarget, model: base.model }, ['a', 'x']) };
  const getIndexes = ({ model }: Document) => model.collections?.[0]?.indexes;

  const renamed = { ...index, name: 'renamed' };
  // Indexes are compared as a part of their entity, so the conflict has the id a and not i. The
  // renamed index stays at first, since one side still wants it.
  expect(mergeBothWays(base, deleted, shopWith(renamed)).map((each) => [each.conflicts, getIndexes(each)])).toEqual([
    [['a'], [renamed]],
    [['a'], [renamed]],
  ]);
  // The other side has changed the index only by losing a column, which is no wish to keep it. The
  // deletion goes through unasked, and so it does in the next case, where the whole table is gone
  // on the other side.
  expect(mergeBothWays(base, deleted, dropped).map((each) => [each.conflicts, getIndexes(each)])).toEqual([
    [[], []],
    [[], []],
  ]);
  for (const { conflicts, model } of mergeBothWays(base, deleted, shopOf([])))
    expect([conflicts, model.collections]).toEqual([[], []]);
});

test('an entity that only one side has deleted, and the other needs, keeps its place on the diagram', () => {
  const box = (id: string, x: number) => ({ id, x, y: 0, width: 100, height: 100 });
  // The two boxes differ in x, 0 and 700, so that a box for b placed anew would be noticed. The
  // right side has removed the box along with the entity, while the left side has left the layout
  // as it was.
  const layout = { ...emptyLayout, erd: [box('a', 0), box('b', 700)] };
  const base = { model: shopOf([entity('a'), entity('b')]).model, layout };
  const left = { model: shopOf([entity('a'), entity('b', { description: 'Needed' })]).model, layout };
  const right = { model: shopOf([entity('a')]).model, layout: { ...layout, erd: [box('a', 0)] } };
  const { comparison, decisions } = atOnce(compareWithBase({ target: mongoDbTarget, left, right }, base));

  // The decision about b is made in the model, but its box has to follow: b is kept for its
  // description, and thus stands at 700 again, although the right layout no longer has it.
  expect(atOnce(mergeModels(comparison, decisions)).layout.erd).toMatchObject([box('a', 0), box('b', 700)]);
});

test('a type that one side has changed is the type; an entity stays in the container that it was put into', () => {
  // Membership is written down twice, as the bucketId of the entity and in the collectionIds of
  // the bucket. Both are derived from one parameter so that they agree, and the merged model is
  // checked by the bucketId.
  const inContainer = (bucketId: string, type: string) => {
    const properties = [{ id: 'sum', name: 'sum', type }];
    const { model, layout } = shopOf([entity('a', { bucketId, properties })]);
    const buckets = ['one', 'two'].map((id) => ({ id, name: id, collectionIds: bucketId === id ? ['a'] : [] }));
    return { model: { ...model, buckets }, layout };
  };
  // Against the base, the left side has changed the container only, and the right side the type
  // only. Each value that differs between the sides thus has one that equals the base, and the
  // other one must win.
  const request = { target: mongoDbTarget, left: inContainer('two', 'string'), right: inContainer('one', 'numeric') };
  const { comparison, decisions } = atOnce(compareWithBase(request, inContainer('one', 'string')));
  const [merged] = atOnce(mergeModels(comparison, decisions)).model.collections!;

  expect([merged?.bucketId, merged?.properties?.[0]?.type]).toEqual(['two', 'numeric']);
});

test('what one side has taken away, and the other needs, is in conflict and stays at first', () => {
  const size = {
    id: 'size',
    name: 'size',
    type: 'document',
    properties: [{ id: 'unit', name: 'unit', type: 'string' }],
  };
  const base = shopOf([entity('a', { properties: [size] }), entity('b'), entity('c')]);
  // One has no more units, and deletes b and c.
  const left = shopOf([entity('a', { properties: [{ id: 'size', name: 'size', type: 'string' }] })]);
  // The other describes the unit, refers to b, and deletes a field of c.
  const described = { ...size, properties: [{ ...size.properties[0]!, description: 'metres' }] };
  // The right side touches three things that the left side has taken away, but only two of them
  // are needed: the unit is described and used by a relationship, and b is its parent. Of c a
  // field is deleted, which is no reason to keep c.
  const collections = [entity('a', { properties: [described] }), entity('b'), entity('c', { properties: [] })];
  const relationship: RelationshipRecord = {
    id: 'new',
    name: 'new',
    relationshipType: 'Foreign Key',
    parentCollection: 'b',
    parentField: [['b', 'bId']],
    childCollection: 'a',
    childField: [['a', 'size', 'unit']],
  };
  // The document is taken apart and put together again because shopOf gives it no relationships.
  // The new one leads to unit by the path a, size, unit, which exists only as long as size is an
  // object.
  const { model, layout } = shopOf(collections);
  const right = { model: { ...model, relationships: [relationship] }, layout };

  for (const sides of [
    { left, right },
    { left: right, right: left },
  ]) {
    const { comparison, decisions } = atOnce(compareWithBase({ target: mongoDbTarget, ...sides }, base));
    const merged = atOnce(mergeModels(comparison, decisions)).model;

    const conflicts = comparison.differences.filter(({ isConflict }) => isConflict).map(({ item }) => item.id);
    // The ids are sorted because only the set of conflicts matters. The one about the unit is
    // reported at size, whose type one side has changed from document to string. As c isn't
    // listed, its deletion counts as settled.
    expect(conflicts.toSorted()).toEqual(['b', 'size']);
    expect(merged.collections?.map(({ id }) => id)).toEqual(['a', 'b']);
    expect(merged.collections?.[0]?.properties).toMatchObject([described]);
    // The path of the relationship must still lead through size to unit. It would end in nothing
    // if the merge had taken the string type for size, or had dropped b at its other end.
    expect(merged.relationships?.map(({ childField }) => childField)).toEqual([[['a', 'size', 'unit']]]);
  }
});

test('an entity that one person gives another content is in conflict with a new order of its fields', () => {
  const [id, name] = ['id', 'name'].map((key): Field => ({ id: key, name: key, type: 'string' }));
  const person = { id: 'person', name: 'person', type: 'document', properties: [] };
  const shopWith = (change: Partial<Entity>): Document => {
    const { model, layout } = shopOf([entity('a', change)]);
    return { model: { ...model, definitions: { id: 'block', type: 'definitions', properties: [person] } }, layout };
  };
  // The base has the fields in the order id, name, and one side just swaps them. On its own that
  // is a small change, but it concerns a list that the other side empties when it turns the entity
  // into a reference.
  const base = shopWith({ properties: [id!, name!] });
  const reordered = shopWith({ properties: [name!, id!] });
  const refIdPath = [shopModel.id, 'block', 'person'];
  // The path consists of the ids of the model, the block of definitions and the definition in it.
  // The properties are empty, since the content then comes from person and no longer from the
  // entity itself.
  const replaced = shopWith({ properties: [], type: 'reference', refType: 'model', ref: 'person', refIdPath });

  for (const sides of [
    { left: reordered, right: replaced },
    { left: replaced, right: reordered },
  ]) {
    const { comparison, decisions } = atOnce(compareWithBase({ target: mongoDbTarget, ...sides }, base));
    const [merged] = atOnce(mergeModels(comparison, decisions)).model.collections!;

    expect(comparison.differences.some(({ isConflict, item }) => isConflict && item.id === 'a')).toBe(true);
    // At first the entity stays an object with its fields in the new order, whichever side is on
    // the left. The check for ref makes sure that it isn't a mixture, with fields of its own and a
    // reference to person as well.
    expect(merged).toMatchObject({ type: 'object', properties: [name, id] });
    expect(merged?.ref).toBeUndefined();
  }
});

test('a definition that one person has moved into an entity, and the other refers to now, is in conflict and stays', () => {
  const definition = { id: 'money', name: 'money', type: 'numeric' };
  const block = { id: 'definitions', type: 'definitions' } as const;
  const shopWith = (definitions: readonly Field[], change: Partial<Entity> = {}): Document => {
    // The block of definitions has the same id in all versions, so a missing definition reads as
    // taken out of it and not as another block. The change concerns the entity a.
    const { model, layout } = shopOf([entity('a', change)]);
    return { model: { ...model, definitions: { ...block, properties: definitions } }, layout };
  };
  // The definition keeps its id money while it goes from the block of the model to one of the
  // entity. For the other side, whose path still names the block of the model, it is as good as
  // deleted.
  const moved = shopWith([], { definitions: { id: 'own', type: 'definitions', properties: [definition] } });
  const refIdPath = [shopModel.id, 'definitions', 'money'];
  const reference = { id: 'sum', name: 'sum', type: 'reference', refType: 'model', ref: 'money', refIdPath } as const;
  // The use is noted at both ends: the field sum has the path to the definition, and the
  // definition lists the path of the field in its definitionRefs. A merge that kept only one of
  // these would leave the two out of step.
  const referring = shopWith([{ ...definition, definitionRefs: [['a', 'sum']] } as Field], { properties: [reference] });

  for (const sides of [
    { left: moved, right: referring },
    { left: referring, right: moved },
  ]) {
    const { comparison, decisions } = atOnce(
      compareWithBase({ target: mongoDbTarget, ...sides }, shopWith([definition])),
    );
    const { collections, definitions } = atOnce(mergeModels(comparison, decisions)).model;

    expect(comparison.differences.some(({ isConflict, item }) => isConflict && item.id === 'money')).toBe(true);
    // The definition is back in the block of the model, where the path of sum looks for it. So the
    // move gives way at first, and the reference stays a reference.
    expect(definitions?.properties).toMatchObject([definition]);
    expect(collections?.[0]?.properties).toMatchObject([reference]);
  }
});

test('a field that one person deletes in an object is asked about in the definition that the other one makes of that', () => {
  const block = { id: 'definitions', type: 'definitions' } as const;
  // Two things vary: what the field home is, a plain object or a reference, and which definitions
  // the model has. The block itself is there in all versions, empty if nothing is passed.
  const shopWith = (home: Partial<Field>, definitions: readonly Field[] = []): Document => {
    const { model, layout } = shopOf([entity('a', { properties: [{ ...text('home'), ...home }] })]);
    return { model: { ...model, definitions: { ...block, properties: definitions } }, layout };
  };
  const address = { type: 'document', properties: [text('street'), text('city')] };
  const reduced = shopWith({ ...address, properties: [text('city')] });
  const refIdPath = [shopModel.id, 'definitions', 'address'];
  // The definition gets the very fields that the object had, ids included. That is how street in
  // the definition can be recognized as the field that the other side has deleted in home.
  const defined = shopWith({ type: 'reference', refType: 'model', ref: 'address', refIdPath }, [
    { ...text('address'), ...address },
  ]);

  // Only street is asked about. That home is a reference now is taken without a question, as the
  // other side has changed nothing about the object but the loss of that field.
  for (const { conflicts, model } of mergeBothWays(shopWith(address), reduced, defined))
    expect([conflicts, model.collections?.[0]?.properties]).toMatchObject([['street'], [{ ref: 'address' }]]);

  // Whoever wants the definition can have it without that field.
  const { comparison, decisions } = atOnce(
    compareWithBase({ target: mongoDbTarget, left: reduced, right: defined }, shopWith(address)),
  );
  const conflicts = comparison.differences.filter(({ isConflict }) => isConflict);
  // The left side is the one without street, so deciding for it removes the field from the
  // definition. The reference in home stays, because no conflict is about that, and the definition
  // is left with city.
  const decided = decideFor(decisions, conflicts, 'left');
  const { collections, definitions } = atOnce(mergeModels(comparison, decided)).model;
  expect([collections?.[0]?.properties, definitions?.properties]).toMatchObject([
    [{ ref: 'address' }],
    [{ properties: [{ name: 'city' }] }],
  ]);
  // The list of conflicts leads there.
  const heading = comparison.root.children?.find((row) => row.heading === 'definitions');
  // The marks below a heading tell what its rows contain. The deleted field is nested in a
  // definition, and without this mark nobody could see from the heading that there is something to
  // decide underneath.
  expect(heading?.below).toContain('conflicted');
});

/**
 * The list of diagram views is replaced by a single one with a fixed id, so that two versions made
 * with this function have the same view and differ only in the entities it shows.
 */
const withView = ({ model, layout }: Document, entities: readonly string[]): Document => ({
  model: { ...model, diagramViews: [{ id: 'view', name: 'view', entities, buckets: [] }] },
  layout,
});

test('an entity that one side has deleted and the other one changed stays in its diagram views, too', () => {
  const base = withView(shopOf([entity('a'), entity('b')]), ['a', 'b']);
  const deleted = withView(shopOf([entity('a')]), ['a']);
  const changed = withView(shopOf([entity('a'), entity('b', { description: 'new' })]), ['a', 'b']);
  for (const sides of [
    { left: deleted, right: changed },
    { left: changed, right: deleted },
  ]) {
    const { comparison, decisions } = atOnce(compareWithBase({ target: mongoDbTarget, ...sides }, base));
    // The view has to be just as it was in the base, with b in second place. The side that deleted
    // b has also removed it from the view, and that part of the deletion must be undone when the
    // entity is kept.
    expect(atOnce(mergeModels(comparison, decisions)).model.diagramViews).toEqual(base.model.diagramViews);
  }
});

test('an entity that a diagram view shows now may lose a field', () => {
  const shopWith = (entities: readonly string[], change: Partial<Entity> = {}): Document =>
    withView(shopOf([entity('a', change)]), entities);
  // One side empties the entity, the other adds it to the view. A view names the entity but none
  // of its fields, so showing it doesn't speak against losing one, and both changes are taken.
  const request = { target: mongoDbTarget, left: shopWith([], { properties: [] }), right: shopWith(['a']) };
  const { comparison, decisions } = atOnce(compareWithBase(request, shopWith([])));
  const { collections, diagramViews } = atOnce(mergeModels(comparison, decisions)).model;

  expect(comparison.differences.filter(({ isConflict }) => isConflict)).toEqual([]);
  expect([collections?.[0]?.properties, diagramViews?.[0]?.entities]).toEqual([[], ['a']]);
});

/** An entity whose fields come from another file, or which itself does. */
const shopWithFile = (change: Partial<Entity>, fields: readonly Field[]): Document => {
  // The content comes from a document address in the block files, standing for the other file. It
  // has a fixed id, so versions with different fields are seen as versions of one document, and
  // references to it stay the same.
  const { model, layout } = shopOf([entity('a', change)]);
  const address: Definition = { id: 'address', name: 'address', type: 'document', properties: fields };
  const externalDefinitions = { id: 'files', type: 'definitions', properties: [address] } as const;
  return { model: { ...model, externalDefinitions }, layout };
};
/**
 * The path has to match the ids that shopWithFile gives to the block and the document. The
 * constant is spread into fields as well as into entities, which is why it has neither an id nor a
 * name.
 */
const toAddress = {
  type: 'reference',
  refType: 'external',
  ref: 'address',
  refIdPath: [shopModel.id, 'files', 'address'],
} as const;
/**
 * Id and name are equal unless the change gives another name, so expected values can use either. A
 * changed name with the same id is a rename, as in text('city', { name: 'town' }).
 */
const text = (id: string, change: Partial<Field> = {}): Field => ({ id, name: id, type: 'string', ...change });

/**
 * The first result has one on the left, the second has it on the right. Both are merged with the
 * first decisions, without anybody answering a question, and conflicts has the ids of the flagged
 * rows beside the model and layout. Tests where an id may occur more than once, or where the order
 * doesn't matter, put them into a set.
 */
const mergeBothWays = (base: Document, one: Document, other: Document, target = mongoDbTarget) =>
  [
    { left: one, right: other },
    { left: other, right: one },
  ].map((sides) => {
    const { comparison, decisions } = atOnce(compareWithBase({ target, ...sides }, base));
    const conflicts = comparison.differences.filter(({ isConflict }) => isConflict).map(({ item }) => item.id);
    return { conflicts, ...atOnce(mergeModels(comparison, decisions)) };
  });

test('who changes a reference to another file goes on with what somebody else changes in that file', () => {
  const shopWith = (fields: readonly Field[], change: Partial<Field> = {}): Document =>
    shopWithFile({ properties: [{ id: 'home', name: 'home', ...toAddress, ...change }] }, fields);
  const fields = [text('street'), text('zip'), text('city')];
  // A referenceDiff holds what is adapted in the referenced content, matched by id: street in the
  // list is the field street of the file. The file itself stays untouched by it.
  const referenceDiff = { properties: [{ id: 'street', description: 'With its number' }] };
  const updated = shopWith([text('street'), text('city', { description: 'In full' })]);

  // One side changes the reference, the other the file behind it, where zip is dropped and city
  // described. These are different places, so both must arrive in the merged model without a
  // question, the adaptation of street on top of the newer file.
  for (const { conflicts, model } of mergeBothWays(shopWith(fields), shopWith(fields, { referenceDiff }), updated)) {
    expect(conflicts).toEqual([]);
    expect(model.externalDefinitions?.properties).toMatchObject(updated.model.externalDefinitions!.properties!);
    expect(model.collections?.[0]?.properties?.[0]?.referenceDiff).toEqual(referenceDiff);
  }
});

test('of a reference to another file that two people have added, each keeps what they have adapted in it', () => {
  const shopWith = (...properties: readonly Field[]) => shopWithFile({ properties }, [text('street'), text('city')]);
  // The reference home is new on both sides under the same id and differs only in its
  // referenceDiff, where one side renames street to road and the other renames city to town.
  const added = (adapted: object) =>
    shopWith({ id: 'home', name: 'home', ...toAddress, referenceDiff: { properties: [adapted] } } as Field);
  const street = { id: 'street', name: 'road' };
  const city = { id: 'city', name: 'town' };

  // The two lists are joined field by field. Taking the referenceDiff of one side as a single
  // value would lose the rename of the other. The order street, city is the same both ways.
  for (const { model } of mergeBothWays(shopWith(), added(street), added(city)))
    expect(model.collections?.[0]?.properties?.[0]?.referenceDiff).toMatchObject({ properties: [street, city] });
});

test('what refers to a definition of its table has that content where its object moves to one of another file', () => {
  const code = text('code');
  const refIdPath = ['b', 'own', 'code'];
  // An internal reference leads to the definitions of its own table: the path begins with b and
  // goes through the block own to code. It would point into a different table if gate stood
  // anywhere outside b.
  const gate: Field = { ...text('gate'), type: 'reference', refType: 'internal', ref: 'code', refIdPath };
  const place = (...properties: readonly Field[]): Field => ({ ...text('place'), type: 'document', properties });
  const shopWith = (properties: readonly Field[], added: readonly Field[] = []): Document => {
    // Fields that exist only in the difference, and not in the file, are marked as such. This is
    // how place can be in entity a, whose other content comes from the document address.
    const differences = added.map((field) => ({ ...field, quorvelanMeta: { referenceDiffField: true } }));
    const { model, layout } = shopWithFile(
      { ...toAddress, properties: [], referenceDiff: { properties: differences } as ReferenceDiff },
      [text('city')],
    );
    const definitions = { id: 'own', type: 'definitions', properties: [code] } as const;
    return {
      model: { ...model, collections: [...model.collections!, entity('b', { properties, definitions })] },
      layout,
    };
  };
  // The object place is empty in b at first. One side adds gate to it, the other moves it, under
  // the same id, out of b and into the difference of a.
  const [base, extended, moved] = [shopWith([place()]), shopWith([place(gate)]), shopWith([], [place()])];

  const { comparison, decisions } = atOnce(
    compareWithBase({ target: mongoDbTarget, left: extended, right: moved }, base),
  );
  const conflicts = comparison.differences.filter(({ isConflict }) => isConflict);
  // All conflicts are decided for the side that has moved the object, so place ends up in a while
  // the addition of the other side still has to go along.
  const { model } = atOnce(mergeModels(comparison, decideFor(decisions, conflicts, 'right')));
  const [added] = model.collections?.[0]?.referenceDiff?.properties ?? [];
  // The field gate arrives as a string, the type that code has, and not as a reference. The
  // definition stays behind in b, so its content has to be written out where the object goes.
  expect(added).toMatchObject({ id: 'place', properties: [{ name: 'gate', type: 'string' }] });
});

test('a field that one person has taken out of one of two references to the same file is gone there only', () => {
  // Without a second argument there is no referenceDiff key at all, which is how both references
  // look in the base. With one, the difference concerns street only.
  const refer = (id: string, street?: object) => {
    const referenceDiff = street && { properties: [{ id: 'street', ...street }] };
    return { id, name: id, ...toAddress, ...(referenceDiff && { referenceDiff }) } as Field;
  };
  const shopWith = (...properties: readonly Field[]) => shopWithFile({ properties }, [text('street'), text('city')]);
  // Both references show the same document, and both now say something else about the same field
  // street. Because the file has this field once, the deletion for home could wrongly reach office
  // if it were applied to the file.
  const changed = [refer('home', { referenceDiffDeleted: true }), refer('office', { description: 'Of the gate' })];
  const base = shopWith(refer('home'), refer('office'));

  for (const { model } of mergeBothWays(base, shopWith(...changed), base))
    expect(model.collections?.[0]?.properties).toMatchObject(changed);
});

test('a new index, or column of a view, on a field of another file needs the object that has this field, and an index goes along with that', () => {
  const home = { id: 'home', name: 'home', ...toAddress } as Field;
  // The last parameter gives the fields of a second table b, so that an object can go from one
  // table to the other while the file behind it stays the same.
  const shopWith = (properties: readonly Field[], change: Partial<Entity> = {}, moved: readonly Field[] = []) => {
    const { model, layout } = shopWithFile({ properties, ...change }, [text('city')]);
    return { model: { ...model, collections: [...model.collections!, entity('b', { properties: moved })] }, layout };
  };
  const base = shopWith([home]);
  // The key names city, which isn't a field of the table itself. It is there only through home,
  // which takes it from the file, so the index depends on an object that its key doesn't mention.
  const indexed = shopWith([home], { indexes: [{ id: 'index', key: [{ keyId: 'city' }] }] });
  // The path of the shown column goes through the object and the document: table a, field home,
  // definition address, field city. It breaks when home leaves the table, although city still
  // exists in the file.
  const refIdPath = ['a', 'home', 'address', 'city'];
  const city = {
    id: 'column',
    name: 'city',
    type: 'reference',
    refType: 'collectionReference',
    ref: 'city',
    refIdPath,
  };
  const views = [{ id: 'view', name: 'view', viewOn: 'a', properties: [city as Field] }];
  const shown = { ...base, model: { ...base.model, views } };

  const moved = shopWith([], {}, [home]);
  // If home moves to b, the index can move along, as its only field is then in b. So a ends with
  // no index, b has the object and the index, and there is nothing to ask.
  for (const { model, conflicts } of mergeBothWays(base, indexed, moved)) {
    expect(conflicts).toEqual([]);
    expect(model.collections).toMatchObject([{ indexes: [] }, { properties: [home], indexes: [{ id: 'index' }] }]);
  }
  for (const other of [shopWith([]), shopWith([text('home')]), moved]) {
    // Moving home is left out for the index, because that case was just shown to need no question.
    // A column of a view names table a in its path and can't follow in that way, so it is tried
    // with all three versions.
    const changed = other === moved ? [shown] : [indexed, shown];
    for (const { model, conflicts } of changed.flatMap((each) => mergeBothWays(base, each, other))) {
      // The question is about home and not about city, since the object is what the other side has
      // deleted, moved or turned into a string. It stays in a at first, so that the index or the
      // view has its field.
      expect(new Set(conflicts)).toEqual(new Set(['home']));
      expect(model.collections?.[0]?.properties).toMatchObject([home]);
    }
  }
  // It still has the field in another object of the same table, and where the object no longer comes from the file.
  const within = shopWith([{ id: 'person', name: 'person', type: 'document', properties: [home] }]);
  // The object has fields of its own now, and the one that corresponds to city has another id,
  // town, but still the name city. The key can only be carried over by that name.
  const own = shopWith([{ id: 'home', name: 'home', type: 'document', properties: [text('town', { name: 'city' })] }]);
  for (const [other, keyId] of [
    [within, 'city'],
    [own, 'town'],
  ] as const) {
    // In both versions the table still has the field somewhere, so no question arises. With home
    // inside person the key stays city, and with the written-out object it becomes town, the id
    // that the field has there.
    for (const { model, conflicts } of mergeBothWays(base, indexed, other)) {
      expect(conflicts).toEqual([]);
      expect(model.collections?.[0]?.indexes).toMatchObject([{ key: [{ keyId }] }]);
    }
  }
});

test('a column is asked about where two people have written out the same definition, and one has changed it', () => {
  const own = (type: string) => shopOf([entity('a', { properties: [text('city', { type }), text('zip')] })]);
  // The base takes the content from the file, which knows only street. City and zip therefore have
  // no former state on the entity: both sides bring them with equal ids, and the differing type of
  // city can't be credited to one of them.
  const base = shopWithFile({ ...toAddress, properties: [] }, [text('street')]);

  expect(mergeBothWays(base, own('string'), own('numeric')).map(({ conflicts }) => conflicts)).toEqual([
    ['city'],
    ['city'],
  ]);
});

test('an entity of another file keeps the indexes that one person has given it, where it holds them', () => {
  // The indexes are a list of the entity itself, next to its referenceDiff and not inside it. That
  // is the difference from the primary key in the test that follows.
  const indexes = [{ id: 'index', name: 'byCity', indxName: 'byCity' }];
  const shopWith = (change: Partial<Entity> = {}) =>
    shopWithFile({ ...toAddress, properties: [], ...change }, [text('street'), text('city')]);
  const referenceDiff = { properties: [{ id: 'street', description: 'With its number' }] };

  // One side changes the indexes, the other the difference to the file. The entity has no fields
  // of its own, and the merge must still take both changes and not the whole entity of one side.
  const merged = mergeBothWays(shopWith(), shopWith({ indexes }), shopWith({ referenceDiff }));
  for (const { model } of merged) {
    expect(model.collections?.[0]?.indexes).toEqual(indexes);
    expect(model.collections?.[0]?.referenceDiff).toEqual(referenceDiff);
  }
});

test('a table that stands for a document of another file keeps the primary key that one person has given it', () => {
  const shopWith = (referenceDiff: ReferenceDiff) =>
    shopWithFile({ ...toAddress, properties: [], referenceDiff }, [text('street'), text('city')]);
  // The key is kept in the referenceDiff, since the columns come from the file, and it refers to
  // street by its id there. So both sides change the same referenceDiff, one its keys and the
  // other its properties.
  const primaryKey = [{ id: 'key', constraintName: 'pk', compositePrimaryKey: [{ keyId: 'street' }] }];
  const described = { properties: [{ id: 'city', description: 'In full' }] };

  const merged = mergeBothWays(shopWith({}), shopWith({ primaryKey }), shopWith(described), exampleTarget);
  // The primary key has to survive next to the description of city from the other side. A merge
  // that treats the difference as one value would drop it in one of the two directions.
  for (const { model } of merged) expect(model.collections?.[0]?.referenceDiff).toMatchObject({ primaryKey });
});

test('a derived entity that one person makes independent keeps the fields that the other one changes', () => {
  const link = 'source.json';
  const source = { id: 'source', type: 'object', collectionName: 'a', definitionEntityType: 'collection', link };
  const derived = { type: 'reference', refType: 'vodaravo', ref: 'source', properties: [] } as const;
  const shopWith = (change: Partial<Entity>): Document => {
    const { model, layout } = shopOf([entity('a', change)]);
    // The block that the source is in has the id polyglot, and the path of a derived entity names
    // it: model, polyglot, source. The block is present in all versions, so only the entity a
    // changes from derived to independent.
    const vodaravoDefinitions = {
      id: 'polyglot',
      type: 'definitions',
      properties: [{ ...source, properties: [text('street'), text('city')] } as unknown as Definition],
    } as const;
    return { model: { ...model, vodaravoDefinitions }, layout };
  };
  const refIdPath = [shopModel.id, 'polyglot', 'source'];
  const referenceDiff = { properties: [{ id: 'street', description: 'With its number' }] };
  const described = shopWith({ ...derived, refIdPath, referenceDiff });
  // The independent entity has its own ids, ownStreet and ownCity, and not those of the source.
  // This makes it visible in the results which content was taken, and whether the two were mixed.
  const own = shopWith({ properties: [text('ownStreet'), text('ownCity')] });

  for (const { model, conflicts } of mergeBothWays(shopWith({ ...derived, refIdPath }), described, own)) {
    // The content can't be joined, since one side describes a field of the source and the other no
    // longer refers to it. At first the derived entity stays with its description.
    expect(conflicts).toContain('a');
    expect(model.collections).toMatchObject(described.model.collections!);
  }
  // Whoever decides otherwise gets the fields of that side, and none of the others.
  for (const [side, sides] of [
    ['right', { left: described, right: own }],
    ['left', { left: own, right: described }],
  ] as const) {
    const request = { target: mongoDbTarget, ...sides };
    const { comparison, decisions } = atOnce(compareWithBase(request, shopWith({ ...derived, refIdPath })));
    const row = comparison.differences.find(({ item }) => item.id === 'a')!;
    // The choice is made property by property, as a person could do it. Each call returns the
    // decisions with one more change, so the result has to be handed on to the next, and it is the
    // last one that counts.
    const turned = row.properties.reduce(
      (changed, { key }) => changePropertyDifference(changed, row, key, side),
      decisions,
    );
    expect(atOnce(mergeModels(comparison, turned)).model.collections).toMatchObject(own.model.collections!);
  }
  // What somebody has added in the meantime stays, whichever content is taken.
  const extended = shopWith({ properties: [text('ownStreet'), text('ownCity'), text('zip')] });
  // The roles are exchanged for this part: the base is the independent entity, the left side has
  // added zip to it, and the right side derives it from the source.
  const request = { target: mongoDbTarget, left: extended, right: shopWith({ ...derived, refIdPath }) };
  const { comparison, decisions } = atOnce(compareWithBase(request, own));
  const row = comparison.differences.find(({ item }) => item.id === 'a')!;
  // Choosing the right side for the reference alone has to switch the content as a whole. The two
  // old fields go, because the source replaces them, but zip is an addition that the right side
  // never knew of.
  const { model } = atOnce(mergeModels(comparison, changePropertyDifference(decisions, row, 'refPath', 'right')));
  // The fields of a derived entity are only visible after its reference is resolved. They are
  // compared as a set, since the place of zip among them doesn't matter.
  const shown = resolveEntityReferenceDiff({ model, reference: model.collections![0]! });
  expect(new Set(shown?.properties?.map(({ name }) => name))).toEqual(new Set(['street', 'city', 'zip']));
});

test('the two ends of a relationship are in conflict when each person has changed one', () => {
  const shopWith = (change: Partial<RelationshipRecord>): Document => {
    const { model, layout } = shopOf(['a', 'b', 'c'].map((id) => entity(id)));
    const relationship = {
      id: 'link',
      name: 'link',
      relationshipType: 'Foreign Key',
      parentCollection: 'a',
      parentField: [['a', 'aId']],
      childCollection: 'b',
      childField: [['b', 'bId']],
      ...change,
    };
    return { model: { ...model, relationships: [relationship] }, layout };
  };
  const parent = shopWith({ parentCollection: 'c', parentField: [['c', 'cId']] });
  const child = shopWith({ childCollection: 'c', childField: [['c', 'cId']] });
  // Each change is fine alone, one giving the link the parent c and the other the child c. Taking
  // both would join c with itself, which neither person has drawn. So the two ends are decided
  // together, and the conflict is at the link.
  expect(mergeBothWays(shopWith({}), parent, child).map(({ conflicts }) => conflicts)).toEqual([['link'], ['link']]);
});

test('a definition that has itself in it, with a difference, comes to an end', () => {
  const described = (description: string) => ({ referenceDiff: { properties: [{ id: 'street', description }] } });
  // The field next is part of address and refers to address again, with a difference of its own.
  // Written out it would go on without end, next in next in next, so whatever resolves such
  // references has to stop by itself.
  const next = { id: 'next', name: 'next', ...toAddress, ...described('Of the next one') } as Field;
  const shopWith = (change: Partial<Field> = {}) =>
    shopWithFile({ properties: [{ id: 'home', name: 'home', ...toAddress, ...change }] }, [text('street'), next]);
  const changed = shopWith(described('With its number'));

  // Reaching the check is half of the test. The other half is that the difference of home arrives,
  // although the definition below it contains a difference for the same field street.
  for (const { model } of mergeBothWays(shopWith(), changed, shopWith()))
    expect(model.collections).toMatchObject(changed.model.collections!);
});

test('nobody is asked about a field that one person changes and the other one moves, unless it is in a key by now', () => {
  const shopWith = (city: Partial<Field>, isMoved = false) => {
    // The first list belongs to e0 and the second to e1. Unmoved, e0 has id and city and e1 has
    // nothing. Moved, city is alone in e1, with the same id.
    const lists = [[text('id')], [text('city', city)]];
    return shopOf(
      (isMoved ? lists : [lists.flat(), []]).map((properties, index) => entity(`e${index}`, { properties })),
    );
  };
  const moved = shopWith({}, true);
  const described = { name: 'town', description: 'In full' };
  // One side renames and describes city where it was, the other only moves it. The expected model
  // is the moved one with both changes in it, which shopWith can build directly.
  for (const { conflicts, model } of mergeBothWays(shopWith({}), shopWith(described), moved)) {
    expect(conflicts).toEqual([]);
    expect(model.collections).toEqual(shopWith(described, true).model.collections);
  }
  // Being in the primary key ties the field to its table: moving it away would take the key from
  // one table and give it to the other. So this change, unlike a name or a description, makes the
  // move a question.
  for (const { conflicts } of mergeBothWays(shopWith({}), shopWith({ primaryKey: true }), moved))
    expect(new Set(conflicts)).toEqual(new Set(['city']));
});

// The first value fills the title. The next is what the moving side does to the field besides
// moving it, and the third is what the other side does in the old place. A number with a maximal
// length shows that even two different properties can clash, where one makes no sense without the
// other.
test.each([
  ['both rename it', { name: 'town' }, { name: 'place' }, true],
  ['one gives another type to what the other one limits', { type: 'number' }, { maxLength: 9 }, true],
  ['both rename it alike', { name: 'town' }, { name: 'town' }, false],
  ['one renames it and the other one describes it', { name: 'town' }, { description: 'In full' }, false],
])('a field that one person moves, itself or in an object, is asked about if %s', (_, there, here, isAsked) => {
  const shopWith = (city: Partial<Field>, isMoved = false, isInObject = false) => {
    const own = text('city', city);
    const moved = isInObject ? text('home', { type: 'document', properties: [own] }) : own;
    // The list with the field comes first in either case, and only the ids are exchanged: unmoved
    // it belongs to e0, moved to e1. As the object home keeps its id, the field inside moves with
    // it.
    return shopOf([[moved], []].map((properties, index) => entity(`e${isMoved ? 1 - index : index}`, { properties })));
  };
  for (const isInObject of [false, true]) {
    const [base, moved, stays] = [
      shopWith({}, false, isInObject),
      shopWith(there, true, isInObject),
      shopWith(here, false, isInObject),
    ];
    // For the field itself the conflict is at city. Inside an object it is at home, the item that
    // was moved, even though the clashing change is in city. Where nothing clashes, the set has to
    // be empty.
    for (const { conflicts } of mergeBothWays(base, stays, moved))
      expect(new Set(conflicts)).toEqual(new Set(isAsked ? [isInObject ? 'home' : 'city'] : []));
  }
});

test('a field that both have moved alike isn’t asked about, and keeps what one of them has changed in it', () => {
  const id = text('id');
  const city = text('city');
  const described = { ...city, description: 'In full' };
  // Two entities are enough for both kinds of move, one within the list of a and one from a to b.
  // The base has city first in a.
  const entities = (own: readonly Field[], other: readonly Field[]) =>
    shopOf([entity('a', { properties: own }), entity('b', { properties: other })]);
  const base = entities([city, id], []);

  // In the first pair both put city behind id, in the second both move it to b. One of the
  // versions describes the field on top of that, so the two agree on the place and differ only in
  // the content.
  for (const [moved, changed] of [
    [entities([id, city], []), entities([id, described], [])],
    [entities([id], [city]), entities([id], [described])],
  ] as const) {
    for (const { conflicts, model } of mergeBothWays(base, moved, changed)) {
      expect(conflicts).toEqual([]);
      // The version with the description already contains the common move, so the merge has to
      // equal it exactly. The field must neither be doubled nor lose its description to the
      // version that only moved it.
      expect(model.collections).toEqual(changed.model.collections);
    }
  }
});

test('a field that each has moved into another entity is asked about, and so is what one has deleted in an object that both have moved', () => {
  const city = text('city');
  const place = (...fields: readonly Field[]): Field => ({ ...text('place'), type: 'object', properties: fields });
  // The entities are named by the position of their list, e0, e1 and so on. Versions with the same
  // number of lists therefore have the same entities, and only the fields change places.
  const entities = (...lists: readonly (readonly Field[])[]) =>
    shopOf(lists.map((properties, index) => entity(`e${index}`, { properties })));

  // In the first case city goes from e0 to e1 for one person and to e2 for the other, and it can't
  // be in both. In the second, both move place to e1, but one has emptied it and the other has
  // renamed the field in it. The agreed move must not hide this.
  for (const [base, one, other] of [
    [entities([city], [], []), entities([], [city], []), entities([], [], [city])],
    [entities([place(city)], []), entities([], [place()]), entities([], [place({ ...city, name: 'town' })])],
  ] as const) {
    for (const { conflicts } of mergeBothWays(base, one, other)) expect(new Set(conflicts)).toEqual(new Set(['city']));
  }
});

test('what one person adds to a field is asked about where the other one deletes that in an object, and moves it', () => {
  // The parameter fills city, an object within the object place. So an addition there is two
  // levels below the thing that is moved.
  const place = (fields: readonly Field[]): Field => ({
    ...text('place'),
    type: 'document',
    properties: [text('zip'), { ...text('city'), type: 'document', properties: fields }],
  });
  const base = shopOf([entity('a', { properties: [place([])] }), entity('b', { properties: [] })]);
  const added = shopOf([entity('a', { properties: [place([text('gate')])] }), entity('b', { properties: [] })]);
  // The moved object has the same id but only zip in it, so this side has moved place and deleted
  // city at once. To the other side, which added gate to city, the deletion is what matters and
  // not the move.
  const moved = { ...text('place'), type: 'document', properties: [text('zip')] };
  const deleted = shopOf([entity('a', { properties: [] }), entity('b', { properties: [moved] })]);

  for (const [left, right] of [
    [added, deleted],
    [deleted, added],
  ] as const) {
    const { comparison, decisions } = atOnce(compareWithBase({ target: mongoDbTarget, left, right }, base));
    const conflicts = comparison.differences.filter(({ isConflict }) => isConflict);
    expect(new Set(conflicts.map(({ item }) => item.id))).toEqual(new Set(['city']));
    // Keeping city means deciding for the side that has added to it, and this side is on the left
    // in one round and on the right in the other.
    const stays = decideFor(decisions, conflicts, left === added ? 'left' : 'right');
    const [, b] = atOnce(mergeModels(comparison, stays)).model.collections ?? [];
    // The object stands in b, because the move isn't in question, and it has city again with the
    // new gate inside. Keeping the deleted part must not bring place back to a.
    expect(b?.properties).toEqual([place([text('gate')])]);
  }
});

test('what one person adds to an object is in the definition that the other one has moved it to, without its table', () => {
  const place = (...fields: readonly Field[]): Field => ({
    ...text('place'),
    type: 'document',
    properties: [{ ...text('home'), type: 'document', properties: fields }],
  });
  const shopWith = (...fields: readonly Field[]) =>
    shopOf([entity('a', { properties: [text('id'), place(...fields)] })]);
  const { model: empty, layout } = shopOf([]);
  // The object is now a definition of the model, and there are no collections left at all. It has
  // kept its id, which is the only trace that leads from the old table to the new place.
  const moved = { model: { ...empty, definitions: { ...empty.definitions!, properties: [place()] } }, layout };

  // The table a is deleted on one side and has an addition on the other, but the addition lies
  // within the object that has moved. So gate has to be found in home of the definition.
  for (const { model } of mergeBothWays(shopWith(), shopWith(text('gate')), moved))
    expect(model.definitions?.properties).toMatchObject([place(text('gate'))]);
});

test('a view’s pipeline is in conflict with another collection for the view, since it names the fields of the old one', () => {
  const shopWith = (view: { readonly viewOn: string; readonly pipeline: string }): Document => {
    const { model, layout } = shopOf([entity('a'), entity('b')]);
    return { model: { ...model, views: [{ id: 'view', name: 'view', ...view, properties: [] }] }, layout };
  };
  const base = { viewOn: 'a', pipeline: '[]' };
  const moved = shopWith({ ...base, viewOn: 'b' });
  const written = shopWith({ ...base, pipeline: '[{"$limit":5}]' });

  // The two sides change different properties, one viewOn and the other the pipeline, which would
  // normally be joined without a question. They belong together, because a pipeline works on the
  // documents of its collection.
  expect(mergeBothWays(shopWith(base), moved, written).map(({ conflicts }) => conflicts)).toEqual([['view'], ['view']]);
});

test('a pipeline that isn’t plain JSON stays as it was edited, and is asked about if both have edited it', () => {
  const shopWith = (year: number, description = ''): Document => {
    const { model, layout } = shopOf([entity('a', { description })]);
    // ISODate is a call and no JSON value, so the pipeline can't be parsed as JSON and rebuilt.
    // The year is what makes one version differ from the other within that call.
    const pipeline = `[{ $match: { at: { $gt: ISODate("${year}-01-01") } } }]`;
    return {
      model: { ...model, views: [{ id: 'view', name: 'view', viewOn: 'a', pipeline, properties: [] }] },
      layout,
    };
  };
  // The first person has changed the year from 2025 to 2026 in all calls, and the other document
  // varies. Conflicts and text are returned together, as the text has to be right when nobody is
  // asked.
  const merge = (other: Document) =>
    mergeBothWays(shopWith(2025), shopWith(2026), other).map(({ model, conflicts }) => [
      conflicts,
      model.views?.[0]?.pipeline,
    ]);

  const edited = shopWith(2026).model.views?.[0]?.pipeline;
  // The other person has only described the collection, so the edited text must come through
  // character by character, in both directions. An attempt to bring it into shape would change or
  // lose it.
  expect(merge(shopWith(2025, 'Described'))).toEqual([
    [[], edited],
    [[], edited],
  ]);
  // With 2026 against 2027 there is no way to join the texts, and the view has to be asked about.
  // Only the conflicts are checked, not which text stands at first.
  expect(merge(shopWith(2027)).map(([conflicts]) => conflicts)).toEqual([['view'], ['view']]);
});

test('a view whose collection one person deletes, and another one describes, is whole where that is kept', () => {
  // A column of the view has an id of its own, city shown, and refers to the field by the path of
  // entity and field. The name follows the id of the field.
  const show = (entityId: string, id: string): Field =>
    text(`${id} shown`, {
      name: id,
      type: 'reference',
      refType: 'collectionReference',
      ref: id,
      refIdPath: [entityId, id],
    });
  // The view shows a field of each collection, but the pipeline mentions only city, the one from
  // a. After the deletion of a, the view therefore loses a column, its collection and the meaning
  // of its pipeline.
  const properties = [show('a', 'city'), show('b', 'street')];
  const pipeline = '[{"$project":{"city":1,"_id":0}}]';
  const shopWith = (change: Partial<Entity>): Document => {
    const { model, layout } = shopOf([
      entity('a', { properties: [text('city')], ...change }),
      entity('b', { properties: [text('street')] }),
    ]);
    return { model: { ...model, views: [{ id: 'view', name: 'view', viewOn: 'a', pipeline, properties }] }, layout };
  };
  const target = mongoDbTarget;
  const base = shopWith({});
  const kept = shopWith({ description: 'Still needed' });
  // As it is read from the file of whoever has deleted it.
  const left = atOnce(completeViews({ target, model: withoutItems({ target, model: base.model }, [['a']]) }));

  for (const { conflicts, model } of mergeBothWays(base, kept, { ...base, model: left })) {
    // The question is about the collection alone. Whatever the deletion has changed in the view is
    // a consequence and has to be taken back once a is kept, up to the exact columns and pipeline.
    expect(conflicts).toEqual(['a']);
    expect(model).toMatchObject({ collections: kept.model.collections, views: kept.model.views });
  }
});

test('each of two people may rename a field that a view shows, and its pipeline follows both', () => {
  const shopWith = (city: string, street: string): Document => {
    // The ids stay city and street, whatever names are passed. The pipeline is written with the
    // names and the shown columns refer to the ids, so both kinds of reference are in the test.
    const fields = [text('city', { name: city }), text('street', { name: street })];
    const { model, layout } = shopOf([entity('a', { properties: fields })]);
    const shown = fields.map(({ id, name }): Field => ({
      id: `shown ${id}`,
      name,
      type: 'reference',
      refType: 'collectionReference',
      ref: id,
      refIdPath: ['a', id],
    }));
    const pipeline = JSON.stringify([{ $project: { [city]: 1, [street]: 1, _id: 0 } }, { $limit: 5 }]);
    return {
      model: { ...model, views: [{ id: 'view', name: 'view', viewOn: 'a', pipeline, properties: shown }] },
      layout,
    };
  };
  // From city and street, one renames to town and the other to road. Each version has a pipeline
  // with its own rename only, and the two texts differ in the same stage.
  const merged = mergeBothWays(shopWith('city', 'street'), shopWith('town', 'street'), shopWith('city', 'road'));
  for (const { conflicts, model } of merged) {
    expect(conflicts).toEqual([]);
    const [view] = updateViews({ target: mongoDbTarget, model }).views ?? [];
    // Neither side has written this text: the first stage has town from one and road from the
    // other. The limit behind it stays, and parsing the pipeline first keeps the check independent
    // of spaces.
    expect(JSON.parse(view?.pipeline ?? '')).toEqual([{ $project: { town: 1, road: 1, _id: 0 } }, { $limit: 5 }]);
  }
});

test('views read tables and columns by the names that each of two people has given them', () => {
  // The statement is built from the names of the version, as it would be if the rename had been
  // followed there. The ids a and x stay, so the table and the column can be recognized behind
  // their names.
  const shopWith = (table: string, column: string, ...viewIds: readonly string[]): Document => {
    const { model, layout } = shopOf([
      entity('a', { collectionName: table, properties: [text('x', { name: column })] }),
    ]);
    const selectStatement = `SELECT ${column} FROM ${table}`;
    return { model: { ...model, views: viewIds.map((id) => ({ id, name: id, selectStatement })) }, layout };
  };
  const base = shopWith('a', 'x', 'v');
  const one = shopWith('b', 'x', 'v');
  const other = shopWith('a', 'y', 'v', 'new');
  // One renames the table and the other the column, so SELECT y FROM a has to become SELECT y FROM
  // b. That goes for the view new too, which only one person has and which was written before the
  // rename of the other was known.
  for (const { model } of mergeBothWays(base, one, other, exampleTarget))
    expect(model.views?.map((view) => view.selectStatement)).toEqual(['SELECT y FROM b', 'SELECT y FROM b']);

  const { model, layout } = shopWith('old', 'x');
  // Another table takes over the name a, with a column of the same name x, while the one with the
  // id a is now called old. The statement of the view still reads SELECT x FROM a and has thereby
  // changed its meaning.
  const successor = entity('successor', { collectionName: 'a', properties: [text('z', { name: 'x' })] });
  const replaced = {
    model: { ...model, views: base.model.views, collections: [...model.collections!, successor] },
    layout,
  };
  // The text must stay as it is. Following the rename by the id a would turn it into SELECT x FROM
  // old, although the side that renamed the table has left the view with its old text.
  for (const merged of mergeBothWays(base, base, replaced as Document, exampleTarget))
    expect(merged.model.views).toEqual(base.model.views);
});

test('a derived model that one person updates and another one edits meanwhile is up to date after the merge', () => {
  // Without a polyglotModel the function falls back to what deriveOrUpdate uses by itself. Given
  // an empty model it derives one, and given a derived one it updates it to the source that is
  // passed.
  const take = (model: Model, polyglotModel?: Model) =>
    deriveOrUpdate({ target: mongoDbTarget, model, polyglotModel }).model;
  const base = take(getEmptyModel(mongoDbTarget));
  const [customers, orders] = polyglotShop.collections!;
  const [key, fullName, home] = customers!.properties!;
  // In the source, the field home leaves customers and goes to orders. So the update that one
  // person makes contains a move, and not only changes in place.
  const collections = [
    { ...customers!, properties: [key!, fullName!] },
    { ...orders!, properties: [...orders!.properties!, home!] },
  ];
  const changed = { ...polyglotShop, collections };
  const describe = (field: Field): Field => ({ ...field, description: 'ours' });
  // The path goes from the derived entity through customers, the entity of the source, to its
  // field. The edit is thus made on the derived side and leaves the source alone.
  const edited = changeField(base, [base.collections![0]!.id, 'customers', 'customerId'], describe);
  const [one, other] = [take(base, changed), edited].map((model) => ({ model, layout: emptyLayout }));

  for (const { conflicts, model } of mergeBothWays({ model: base, layout: emptyLayout }, one!, other!)) {
    expect(conflicts).toEqual([]);
    // Updating again has to return the very same object, which says that there was nothing left to
    // do. A merge that took only a part of the update would be caught by this, even if it looked
    // right.
    expect(take(model, changed)).toBe(model);
  }
});

test('a new column or table of the source that one person has deleted at once stays away from a derived model, whoever merges', () => {
  const take = (model: Model, polyglotModel?: Model) =>
    deriveOrUpdate({ target: mongoDbTarget, model, polyglotModel }).model;
  const base = take(getEmptyModel(mongoDbTarget));
  const [customers, orders] = polyglotShop.collections!;
  const withMail = { ...customers!, properties: [...customers!.properties!, text('mail')] };
  // The source has gained a column mail in customers and a whole table staff. Both reach the
  // derived model by an update before they are deleted in it.
  const changed = { ...polyglotShop, collections: [withMail, orders!, { ...entity('staff'), bucketId: 'sales' }] };
  const updated = take(base, changed);
  const [{ id }, , staff] = updated.collections as [Entity, Entity, Entity];
  // The deletion is made in the updated model, so this version knows of the new items and has
  // refused them. In the base and in the other version they don't exist at all, which makes it
  // easy to lose the refusal in the merge.
  const deleted = withoutItems({ target: mongoDbTarget, model: updated }, [[id, 'customers', 'mail'], [staff.id]]);
  const edited = changeField(base, [id, 'customers', 'customerId'], (field) => ({ ...field, description: 'ours' }));
  const [one, other] = [deleted, edited].map((model) => ({ model, layout: emptyLayout }));

  for (const { conflicts, model } of mergeBothWays({ model: base, layout: emptyLayout }, one!, other!)) {
    expect(conflicts).toEqual([]);
    // Only a further update can show whether the refusal was kept. Were it lost, the source would
    // offer mail and staff as new once more, and the names below would include them.
    const after = take(model, changed);
    const names = after.collections!.map((reference) =>
      resolveEntityReferenceDiff({ model: after, reference })?.properties?.map(({ name }) => name),
    );
    expect(names).toEqual([
      ['customerId', 'fullName', 'home'],
      ['orderId', 'buyer', 'tags'],
    ]);
  }
});

test('who removes the link of a model to its source isn’t asked about what somebody else does in it', () => {
  const { model } = deriveOrUpdate({ target: mongoDbTarget, model: getEmptyModel(mongoDbTarget) });
  // Each side adds a table of its own to the first bucket, so that there is something to join
  // beside the broken links.
  const withTable = (changed: Model, id: string): Document => {
    const collections = [...changed.collections!, entity(id, { bucketId: model.buckets![0]!.id })];
    return { model: { ...changed, collections }, layout: emptyLayout };
  };
  const describe = (field: Field): Field => ({ ...field, description: 'ours' });
  const edited = changeField(model, [model.collections![0]!.id, 'customers', 'customerId'], describe);
  // One side has the fields written out as its own, while the other has described one of them as a
  // part of the derived content. The two forms have to be brought together.
  const own = breakAllLinks({ target: mongoDbTarget, model });

  const sides = [withTable(own, 'a'), withTable(edited, 'b')] as const;
  for (const merged of mergeBothWays({ model, layout: emptyLayout }, ...sides)) {
    const { collections = [], buckets } = merged.model;
    // Removing the links wins without a question, and none may be left over for a single entity,
    // or the model would be half derived.
    expect([merged.conflicts, getLinks(merged.model)]).toEqual([[], []]);
    expect(collections.map(({ collectionName }) => collectionName).toSorted()).toEqual([
      'a',
      'b',
      'customers',
      'orders',
    ]);
    // The new tables and the former derived ones have to share the one bucket of the merged model.
    // This fails if an entity still names a bucket that the merge has replaced.
    expect(new Set(collections.map(({ bucketId }) => bucketId))).toEqual(new Set([buckets![0]!.id]));
    // The table customers is an object with its own three fields, and it has the description that
    // the other side wrote while the entity was still derived.
    expect(collections.find(({ collectionName }) => collectionName === 'customers')).toMatchObject({
      type: 'object',
      properties: [{ name: 'customerId', description: 'ours' }, {}, {}],
    });
  }
});

test('a field that the source moves stays when only one of two merged models has taken that', () => {
  const take = (model: Model, collections?: readonly Entity[]) =>
    deriveOrUpdate({
      target: mongoDbTarget,
      model,
      polyglotModel: { ...polyglotShop, ...(collections && { collections }) },
    }).model;
  const base = take(getEmptyModel(mongoDbTarget));
  const path = [base.collections![0]!.id, 'customers', 'customerId'];
  const [customers, orders] = polyglotShop.collections!;
  const [key, fullName, home] = customers!.properties!;
  const withFields = (...properties: readonly Field[]): Entity => ({ ...customers!, properties });
  // The new table staff takes over fullName, which is missing from customers in the newest source.
  // The id of the field is the same, so this is a move and not a new field.
  const staff: Entity = { id: 'staff', type: 'object', collectionName: 'staff', properties: [fullName!] };
  const newest = [withFields(key!, home!, text('mail')), orders!, staff];
  // One model is updated to the newest source. The other knows an older state, in which fullName
  // is still in customers and staff doesn't exist, and has an edit of its own. The lists are told
  // apart by identity, so only the second gets the description.
  const [one, other] = [newest, [withFields(key!, fullName!, home!, text('mail')), orders!]].map((collections) => ({
    model: changeField(take(base, collections), path, (field) =>
      collections === newest ? field : { ...field, description: 'ours' },
    ),
    layout: emptyLayout,
  }));

  for (const { model } of mergeBothWays({ model: base, layout: emptyLayout }, one!, other!)) {
    // The merge joins a model with the move and one without it. After another update, fullName
    // must still be in staff: the older state of customers must not make it look like a field that
    // somebody has taken away.
    const after = take(model, newest);
    const reference = after.collections!.find(({ collectionName }) => collectionName === 'staff')!;
    expect(resolveEntityReferenceDiff({ model: after, reference })?.properties).toMatchObject([{ name: 'fullName' }]);
  }
});

test('what the validator on a server says comes from the side that has read it last', () => {
  // Without an argument the entity has no such entry at all, which stands for a server that nobody
  // has read yet. An edit changes the entity but leaves what the validator says.
  const read = (told?: string, change: Partial<Entity> = {}) =>
    shopOf([entity('a', { ...(told && { quorvelanMeta: { validatorOnServer: { told } } }), ...change })]);
  const edited = { description: 'edited' };
  const merge = (base: Document, left: Document, right: Document) => {
    const { comparison, decisions } = atOnce(compareWithBase({ target: mongoDbTarget, left, right }, base));
    const [merged] = atOnce(mergeModels(comparison, decisions)).model.collections!;
    return [merged?.description, merged?.quorvelanMeta?.validatorOnServer];
  };
  const latest = ['edited', { told: 'new' }];
  // The side whose entry differs from the base has read the server since then. It comes out on top
  // from the left and from the right, and also where the base has no entry, while the description
  // of the other side is kept.
  expect(merge(read('old'), read('new'), read('old', edited))).toEqual(latest);
  expect(merge(read('old'), read('old', edited), read('new'))).toEqual(latest);
  expect(merge(read(), read('new'), read(undefined, edited))).toEqual(latest);
});

// The second case is the plain one, with no change on the other side, and shows that the
// description arrives at all. In the first, both sides change the same derived entity in different
// properties.
test.each([
  ['another one changes what it shows', { isActivated: false }],
  ['another one writes nothing', {}],
])('what a person writes about a reference stays when %s', (_, change) => {
  const target = exampleTarget;
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target) });
  const withOwn = (own: object): Document => ({
    model: { ...model, collections: model.collections!.map((each) => ({ ...each, ...own })) },
    layout: emptyLayout,
  });
  const base = withOwn({});
  const described = withOwn({ refDescription: 'As we use it' });
  const changed = withOwn(change);
  // The property has to be visible to a comparison without a base first. If it were overlooked
  // there, the merge would have no difference to decide about.
  expect(
    atOnce(compareModelObjects({ target, left: base, right: described })).differences[0]?.properties,
  ).toMatchObject([{ keyword: 'refDescription', currentValue: 'As we use it' }]);
  for (const sides of [
    { left: described, right: changed },
    { left: changed, right: described },
  ]) {
    const { comparison, decisions } = atOnce(compareWithBase({ target, ...sides }, base));
    // The references stay as they are in number, and each has the description together with what
    // the other side changed. For the first case that is isActivated: false beside the text.
    expect(atOnce(mergeModels(comparison, decisions)).model.collections).toMatchObject(
      model.collections!.map(() => ({ refDescription: 'As we use it', ...change })),
    );
  }
});

test('nobody is asked about what only follows from a deletion or a move, where another one deletes more', async () => {
  const target = exampleTarget;
  // The columns are tied to each other and to a second table: id and part form the key that u
  // refers to, and the check needs city and part. So deleting a single column changes constraints
  // and a relationship as well.
  const script = `CREATE TABLE t (id int, part int, city int, CONSTRAINT pk PRIMARY KEY (id, part), CHECK (city > part));
    GO
    CREATE TABLE u (tid int, tpart int, FOREIGN KEY (tid, tpart) REFERENCES t(id, part));`;
  const read = await modelOfDdl(script);
  const [table] = read.collections!;
  const diagram = { id: 'diagram', name: 'd', entities: [table!.id], buckets: [table!.bucketId!] };
  const model = { ...read, buckets: [...read.buckets!, { id: 'archive', name: 'archive' }], diagramViews: [diagram] };
  const without = (...path: readonly string[]): Model => withoutItems({ target, model }, [path]);
  // Moving the table to another bucket also changes the buckets of the diagram that shows it.
  // Nobody has edited the diagram, its new list only follows from the move.
  const moved = {
    ...model,
    collections: model.collections!.map((each) => (each === table ? { ...each, bucketId: 'archive' } : each)),
    diagramViews: [{ ...diagram, buckets: ['archive'] }],
  };
  // For each of the three columns, its deletion meets that of the table and that of the whole
  // bucket, which makes six pairs. The seventh sets the moved table against the deletion of the
  // diagram.
  const pairs = [
    ...table!.properties!.flatMap(({ id }) => [
      [without(table!.id, id), without(table!.id)] as const,
      [without(table!.id, id), without(table!.bucketId!)] as const,
    ]),
    [moved, without('diagram')] as const,
  ];
  // Each pair is also tried in reverse, so fourteen merges are compared. The larger deletion
  // covers the smaller one and its consequences, and therefore not a single conflict is expected.
  for (const [one, other] of pairs.flatMap((pair) => [pair, pair.toReversed()])) {
    const [left, right, base] = [one!, other!, model].map((each) => ({ model: each, layout: emptyLayout }));
    const { comparison } = atOnce(compareWithBase({ target, left: left!, right: right! }, base!));
    expect(comparison.differences.flatMap(({ isConflict, item }) => (isConflict ? [item] : []))).toEqual([]);
  }
});

test.each([
  { from: 'different sources', files: ['a.sql', 'b.sql'] },
  { from: 'the same source', files: ['a.sql', 'a.sql'] },
])('what two people have read from $from still leads there in the merged model, unasked', ({ files }) => {
  const base = shopOf([]);
  // The position is part of all ids, so the tables, fields and sources of the two persons never
  // share one, not even where the file is the same.
  const [one, other] = files.map((lineageFilePathName, place): Document => {
    const id = `read${place}`;
    const { model, layout } = shopOf([
      entity(`table${place}`, { properties: [text(`field${place}`, { sources: [{ id, lineageSourceGUID: id }] })] }),
    ]);
    return { layout, model: { ...model, sources: [{ id, lineageFilePathName, lineageTimestamp: id }] } };
  });
  for (const { conflicts, model } of mergeBothWays(base, one!, other!)) {
    const sources = getModelSources(model);
    // The way is followed as a reader of the model would go it: from the field to the id of its
    // source, and by this id to the source of the model. A field whose source was dropped or
    // renumbered gives undefined and fails the check below.
    const read = model.collections!.map(({ properties }) =>
      getFieldSources(properties![0]!).map(({ lineageSourceGUID = '' }) => indexById(sources).get(lineageSourceGUID)),
    );
    expect(conflicts).toEqual([]);
    expect(read).toMatchObject(files.map((lineageFilePathName) => [{ lineageFilePathName }]));
    // Two files give two sources, but the same file read twice gives one. So one of the fields has
    // to be led to the source that the other person brought, without anybody being asked.
    expect(sources).toHaveLength(new Set(files).size);
  }
});

test('a check that has moved with its column is still the same one, whoever merges', async () => {
  const model = await modelOfDdl('CREATE TABLE a (town int, id int, CHECK (town > 0));\nGO\nCREATE TABLE b (id int);');
  const [from, to] = model.collections!;
  // The column town leaves a, and the check that names it goes to b with it, unchanged and with
  // the same id. The text of the check stays valid, since b has a column town then.
  const [town, ...others] = from!.properties!;
  const { chkConstr } = from!;
  const collections = [
    { ...from!, properties: others, chkConstr: [] },
    { ...to!, properties: [...to!.properties!, town!], chkConstr },
  ];
  const [base, moved] = [model, { ...model, collections }].map((each) => ({ model: each, layout: emptyLayout }));
  // The other side has changed nothing, so the moved version has to come out in both directions:
  // no check in a, and in b the same one rather than a copy under a new id.
  for (const merged of mergeBothWays(base!, moved!, base!, exampleTarget))
    expect(merged.model.collections).toMatchObject([{ chkConstr: [] }, { chkConstr }]);
});
