/*
 * Checks which relationships findKeyFault accepts and how it words its reason against others. Each
 * test parses a small DDL script into a model, and some then change an entity or a relationship to
 * reach a state that the script can't express. The last two tests also write scripts from the
 * model, so that what is judged in the window and what is written stay in agreement.
 */
import { polyglotTarget } from '../../config/builtInTargets.ts';
import { expect, test } from 'vitest';
import type { Entity } from '../../model/entity.ts';
import type { Definition } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { modelOfDdl, writeDdl } from '../../testing/exampleDdl.ts';
import { exampleTarget as target } from '../../testing/examplePlugin.ts';
import { writeAlter } from '../../testing/writeAlter.ts';
import { getFieldKey } from '../keys/keyMarks.ts';
import type { WrittenDialect } from '../../config/writtenDialect.ts';
import { findKeyFault } from './keyFault.ts';

/**
 * The table firm has single keys by a primary key, by UNIQUE constraints and by a separate index,
 * which dialects may treat differently. The table line has a key of two columns, and its column
 * place belongs to no key.
 */
const parents = `
  CREATE TABLE firm (id int PRIMARY KEY, code char(7) UNIQUE, name varchar(50), size decimal(9) UNIQUE);
  CREATE TABLE line (order_no int, line_no int, place int, PRIMARY KEY (order_no, line_no));
  CREATE UNIQUE INDEX by_name ON firm (name);`;

/**
 * Without a dialect, findKeyFault falls back to the one of the example target.
 */
const find = async (foreignKeys: string, dialect?: WrittenDialect) => {
  // The columns of note differ from those of firm on purpose: big is a larger whole number than
  // id, code is one character longer, and size writes out the scale that firm leaves implicit.
  const model = await modelOfDdl(`${parents}
    CREATE TABLE note (id int PRIMARY KEY, firm_id int, big bigint, code char(8), name varchar(50), size decimal(9,0),
      order_no int, line_no int, ${foreignKeys});`);
  // The parents have no foreign keys of their own, so the last relationship is the one under test.
  const last = model.relationships!.at(-1)!;
  return findKeyFault({ target, model, dialect }, last)?.reason;
};

// A composite key may be joined in another order of columns, because the parent's columns are
// compared with the key as a set. Joining order_no alone names the missing line_no, whereas place,
// which is outside of the key, is reported as no key at all.
test.each([
  ['FOREIGN KEY (firm_id) REFERENCES firm (id)', undefined],
  ['FOREIGN KEY (name) REFERENCES firm (name)', undefined],
  ['FOREIGN KEY (size) REFERENCES firm (size)', undefined],
  ['FOREIGN KEY (line_no, order_no) REFERENCES line (line_no, order_no)', undefined],
  ['FOREIGN KEY (order_no) REFERENCES line (order_no)', 'the key of line also has line_no'],
  ['FOREIGN KEY (line_no) REFERENCES line (place)', 'place is not a key of line'],
  ['FOREIGN KEY (big) REFERENCES firm (id)', 'note.big is bigint, and firm.id is int'],
  ['FOREIGN KEY (code) REFERENCES firm (code)', 'note.code is char(8), and firm.code is char(7)'],
  [
    'FOREIGN KEY (id) REFERENCES firm (id) ON DELETE SET NULL',
    'ON DELETE SET NULL empties note.id, which needs a value',
  ],
])('SQL Server takes %s, or says: %s', async (foreignKeys, reason) => {
  expect(await find(foreignKeys)).toBe(reason);
});

test('other databases take other lengths, and whole numbers of every size', async () => {
  expect(await find('FOREIGN KEY (code) REFERENCES firm (code)', 'redshift')).toBeUndefined();
  expect(await find('FOREIGN KEY (big) REFERENCES firm (id)', 'redshift')).toBeUndefined();
  // Other lengths are accepted in this dialect, but text still can't refer to a number.
  expect(await find('FOREIGN KEY (code) REFERENCES firm (id)', 'redshift')).toBe(
    'note.code is char(8), and firm.id is int',
  );
  // Just the index by_name makes firm.name unique, and this dialect doesn't let a foreign key
  // refer to an index.
  expect(await find('FOREIGN KEY (name) REFERENCES firm (name)', 'redshift')).toBe('name is not a key of firm');
});

test('a relationship that lost an end, or one of its columns, says so', async () => {
  const model = await modelOfDdl(`${parents} CREATE TABLE note (order_no int, line_no int,
    FOREIGN KEY (order_no, line_no) REFERENCES line (order_no, line_no), FOREIGN KEY (line_no) REFERENCES firm (id))`);
  const [key, other] = model.relationships!;
  // The capitals show that names are compared without regard to case.
  const namesake = { ...model, relationships: [key!, { ...other!, name: key!.name.toUpperCase() }] };

  expect(findKeyFault({ target, model }, { ...key!, parentField: [] })?.reason).toBe('no column of line is joined');
  const apart = { ...key!, parentField: [], childField: [] };
  expect(findKeyFault({ target, model }, apart)?.reason).toBe('no column of line or note is joined');
  // With the polyglot target, a relationship may leave its fields unjoined, so the same records
  // have no fault until an end is gone.
  const polyglot = { target: polyglotTarget, model: { ...model, appTarget: polyglotTarget.target.link } };
  for (const whole of [apart, { ...key!, childField: [] }]) expect(findKeyFault(polyglot, whole)).toBeUndefined();
  expect(findKeyFault(polyglot, { ...apart, childCollection: 'gone' })?.reason).toBe('an end is missing');
  expect(findKeyFault({ target, model }, { ...key!, parentCollection: 'gone' })?.reason).toBe('an end is missing');
  // One child column is left for two parent columns, so they can't be paired.
  expect(findKeyFault({ target, model }, { ...key!, childField: [key!.childField![0]!] as never })?.reason).toBe(
    'each column of line needs one of note',
  );
  expect(findKeyFault({ target, model: namesake }, namesake.relationships[1]!)?.kind).toBe('name');

  // The copy has another id and name but equal ends. The first in the list stands, and the later
  // one gets the fault.
  const twin = { ...key!, id: 'twin', name: 'twin' };
  const twice = { ...model, relationships: [key!, twin] };
  expect(twice.relationships.map((each) => findKeyFault({ target, model: twice }, each)?.reason)).toEqual([
    undefined,
    `${key!.name} is the same key`,
  ]);
});

test('a column that is marked beside a composite primary key is unique, for the window as for the script', async () => {
  const model = await modelOfDdl('CREATE TABLE t (a int, b int, c int, PRIMARY KEY (a, b))');
  const [entity] = model.collections!;
  // Column c gets the mark of a single primary key although the composite key consists of a and b,
  // so it can't join that key and has to count as a unique one.
  const properties = entity!.properties!.map((field) => (field.name === 'c' ? { ...field, primaryKey: true } : field));
  const table = { ...entity!, properties };
  const marks = properties.map((field) =>
    getFieldKey(target, { field, entity: table, relationships: [], path: [table.id, field.id] }),
  );

  expect(marks).toEqual(['PK', 'PK', 'UK']);
  expect(await writeDdl({ ...model, collections: [table] })).toMatch(
    /\[c\] INT.* UNIQUE,[^]*PRIMARY KEY .*\[a\], \[b\]/,
  );
});

test.each([
  ['the model', ['types']],
  ['another file', ['files']],
  ['the model that stands for one of another file', ['types', 'files']],
])('tables that stand for a definition of %s keep their foreign keys in all scripts', async (_what, blocks) => {
  const model = await modelOfDdl('CREATE TABLE firm (id int PRIMARY KEY); CREATE TABLE note (firm_id int);');
  // Makes the properties by which an item refers to a definition: firm with the block types leads
  // to the definition "firm types" of the model, and any other block to an external one.
  const standFor = (id: string, block: string | undefined) => ({
    type: 'reference',
    refType: block === 'types' ? ('model' as const) : ('external' as const),
    ref: `${id} ${block}`,
    refIdPath: [model.id, block ?? '', `${id} ${block}`],
  });
  const [firm, note] = model.collections as [Entity, Entity];
  const define = (block: string) =>
    [firm, note].map(({ id, collectionName, properties }): Definition => {
      // A definition refers on to the next block, and the last one holds the columns. With types
      // and files, the table leads to the model's definition, which leads to the external one.
      const next = blocks[blocks.indexOf(block) + 1];
      const content = next ? standFor(id, next) : { type: 'object', properties: properties! };
      return { ...content, id: `${id} ${block}`, name: collectionName } as Definition;
    });
  // The path names every definition between the table and its first column, such as firm, "firm
  // types", "firm files" and the id of the column.
  const lead = ({ id, properties }: Entity) => [[id, ...blocks.map((block) => `${id} ${block}`), properties![0]!.id]];
  const relationship = {
    id: 'key',
    name: 'fk',
    relationshipType: 'Foreign Key',
    parentCollection: firm.id,
    parentField: lead(firm),
    childCollection: note.id,
    childField: lead(note),
  } as RelationshipRecord;
  // The tables lose their own properties, so their columns can be found through the definitions
  // alone.
  const standing: Model = {
    ...model,
    collections: [firm, note].map((each) => ({ ...omit(each, ['properties']), ...standFor(each.id, blocks[0]) })),
    definitions: { id: 'types', properties: blocks.includes('types') ? define('types') : [] },
    externalDefinitions: { id: 'files', properties: blocks.includes('files') ? define('files') : [] },
  };
  const joined = { ...standing, relationships: [relationship] };

  expect(findKeyFault({ target, model: joined }, relationship)).toBeUndefined();
  // No hyphen may come before CONSTRAINT on its line, so a statement that is commented out with
  // dashes doesn't match.
  const statement = /^[^-\n]*CONSTRAINT \[fk\] FOREIGN KEY \(\[firm_id\]\) REFERENCES \S*\[firm\] \(\[id\]\)/m;
  expect(await writeDdl(joined)).toMatch(statement);
  // Both models differ in nothing but the relationship, so the alter script has to add the key.
  expect(await writeAlter(standing, joined, { matching: 'id' })).toMatch(statement);
});
