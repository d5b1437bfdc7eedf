/*
 * Runs `checkDependency` over a table of cases, one test for each, with the rule as the test's
 * name. A case pairs one condition with items that must meet it and items that must not, and may
 * add a context for conditions that look beyond the item. The runner passes every item of both
 * lists through the same condition and compares the outcome with the two lists. Since a condition
 * is compiled once and then reused, the items of a case also show that one compiled test keeps
 * nothing from the item before.
 */
import { expect, test } from 'vitest';
import { checkDependency, type DependencyContext } from './checkDependency.ts';
import type { DependencyCondition } from './dependencyCondition.ts';

/**
 * A row of the table. The items are typed as plain objects, because conditions are checked against
 * model items, rows of lists and initial values alike.
 */
interface Case {
  readonly rule: string;
  readonly condition: DependencyCondition;
  /**
   * An empty list here or in `fails` claims nothing, so a case needs at least one item in one of
   * them to test anything.
   */
  readonly holds: readonly object[];
  readonly fails: readonly object[];
  /**
   * Shared by all items of the case. Cases about the model or the objects around a row therefore
   * often have one list only: another outcome would need another context.
   */
  readonly context?: DependencyContext;
}

/**
 * Many items are near misses that fix one edge. With a minimum of 1 that is exclusive and a
 * maximum of 5, the text '5' becomes the number 5 and passes, while 1 and the empty text fail. In
 * the model case, the item's own `dbVersion` of 'v3.6' has to be ignored in favour of the
 * context's 'v4.2', or the "not" would fail.
 */
const cases: readonly Case[] = [
  {
    rule: 'a list holds when one element holds',
    condition: [
      { key: 'hasCollation', value: true },
      { key: 'strength', value: '1-Primary' },
    ],
    holds: [{ hasCollation: true }, { strength: '1-Primary' }],
    fails: [{ hasCollation: false, collation: { strength: '1-Primary' } }, {}],
  },
  {
    rule: 'a list of lists holds when every inner list holds',
    condition: [
      [
        { key: 'lsi', value: false },
        { key: 'lsi', exist: false },
      ],
      [{ key: 'capacityMode', value: 'Provisioned' }],
    ],
    holds: [{ capacityMode: 'Provisioned' }, { lsi: false, capacityMode: 'Provisioned' }],
    fails: [{ capacityMode: 'On-demand' }, { lsi: true, capacityMode: 'Provisioned' }],
  },
  {
    rule: '"not" over a list holds when none of it holds',
    condition: {
      type: 'not',
      values: [
        { key: 'a', value: 1 },
        { key: 'b', value: 1 },
      ],
    },
    holds: [{}, { a: 2, b: 2 }],
    fails: [{ a: 1 }, { b: 1 }],
  },
  {
    rule: '"and" and "or" take one condition or several',
    condition: {
      type: 'and',
      values: [
        { type: 'or', values: { key: 'a', value: [1, 2] } },
        { key: 'b', exist: true, value: 'some-id' },
      ],
    },
    holds: [
      { a: 1, b: '' },
      { a: 2, b: null },
    ],
    fails: [{ a: 3, b: 1 }, { a: 1 }],
  },
  {
    rule: 'a value beside a pattern is only an example',
    condition: { key: 'viewOn', pattern: '\\S+', value: 'some-id' },
    holds: [{ viewOn: 'any id' }],
    fails: [{ viewOn: ' ' }, { viewOn: '' }, {}],
  },
  {
    rule: 'some element of a list',
    condition: { key: 'key.*.type', value: 'text' },
    holds: [{ key: [{ type: '2D' }, { type: 'text' }] }],
    fails: [{ key: [{ type: '2D' }] }, { key: [] }, {}],
  },
  {
    rule: 'an absent list has no length',
    condition: { key: 'key', minLength: 0, maxLength: 1 },
    holds: [{}, { key: [] }, { key: ['one'] }],
    fails: [{ key: ['one', 'two'] }],
  },
  {
    rule: 'bounds',
    condition: { key: 'size', minimum: 1, exclusiveMinimum: true, maximum: 5 },
    holds: [{ size: 2 }, { size: '5' }],
    fails: [{ size: 1 }, { size: 6 }, { size: '' }, { size: 'many' }, {}],
  },
  {
    rule: 'a record inside the item',
    condition: { key: 'alternate', parentKey: 'collation', value: 'shifted' },
    holds: [{ collation: { alternate: 'shifted' } }],
    fails: [{ alternate: 'shifted' }, {}],
  },
  {
    rule: "the model's property",
    condition: { type: 'not', values: { key: 'dbVersion', level: 'model', value: ['v3.6', 'v4.0'] } },
    context: { model: { dbVersion: 'v4.2' } },
    holds: [{ dbVersion: 'v3.6' }],
    fails: [],
  },
  {
    rule: 'a sibling, which the item itself is not',
    condition: { key: 'partition', level: 'siblings', value: true },
    context: { parent: { properties: [{ id: 'a', partition: true }, { id: 'b' }] } },
    holds: [{ id: 'b' }],
    fails: [{ id: 'a' }],
  },
  {
    rule: 'a child',
    condition: { key: 'type', level: 'children', value: 'string' },
    holds: [{ properties: [{ type: 'number' }, { type: 'string' }] }],
    fails: [{ type: 'string' }, { properties: [] }],
  },
  {
    rule: 'the item around a row, and what it refers to',
    condition: {
      type: 'and',
      values: [
        { key: 'kind', level: 'objectRoot', value: 'hash' },
        { key: 'name', level: 'definition', exist: true },
      ],
    },
    context: { objectRoot: { kind: 'hash' }, definition: { name: 'Address' } },
    holds: [{}],
    fails: [],
  },
  {
    rule: 'the drafts that a JSON model may choose',
    condition: { jsonSchemaSpec: ['2019-09', '2020-12'] },
    context: { model: { dbVersion: '2019-09' } },
    holds: [{}],
    fails: [],
  },
  {
    rule: 'a database without a draft of its own has the keywords of the oldest one',
    condition: { jsonSchemaSpec: ['draft-04'] },
    context: { model: { dbVersion: 'v7.x' } },
    holds: [{}],
    fails: [],
  },
  { rule: 'the desktop application is no browser', condition: { env: 'browser' }, holds: [], fails: [{}] },
  {
    rule: 'a faulty pattern of a plugin matches nothing',
    condition: { key: 'name', pattern: '(' },
    holds: [],
    fails: [{ name: '(' }],
  },
];

// Without a context in the case, `context` is undefined here and `checkDependency` falls back to
// an empty one.
test.each(cases)('$rule', ({ condition, context, holds, fails }) => {
  const check = (item: object) => checkDependency({ condition, item, context });
  // Comparing the filtered lists rather than single booleans makes a failure show the items that
  // were misjudged: one missing from `holds`, or one left over in `fails`.
  expect({ holds: holds.filter(check), fails: fails.filter(check) }).toEqual({ holds, fails: [] });
});
