/*
 * Merges two versions of a small table without any choices made by hand, and checks which column
 * keys the result has. Each case gives a title, the left columns, the right columns and the
 * columns expected after the merge.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { emptyLayout } from '../../model/layout.ts';
import { modelOfDdl, writeDdl } from '../../testing/exampleDdl.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { mergeModels } from '../merging/mergeModels.ts';
import { compareModelObjects } from './compareModels.ts';

const read = async (columns: string) => ({
  model: await modelOfDdl(`CREATE TABLE t (${columns});`),
  layout: emptyLayout,
});

const keyed = 'a int CONSTRAINT pk PRIMARY KEY, b int CONSTRAINT uk UNIQUE';

// A key that the right side merely lacks stays, as in the first case. It goes when the right side
// has another primary key: a loses its own once b has one.
test.each([
  ['a script without them', keyed, 'a int, b int', keyed],
  ['new types', keyed, 'a bigint, b bigint', 'a bigint CONSTRAINT pk PRIMARY KEY, b bigint CONSTRAINT uk UNIQUE'],
  ['a type that can’t have one', 'a int, b int UNIQUE', 'a int, b xml', 'a int, b xml'],
  ['other names for them', keyed, keyed.replaceAll('k ', 'k2 '), keyed.replaceAll('k ', 'k2 ')],
  ['another primary key', 'a int PRIMARY KEY, b int', 'a int, b int PRIMARY KEY', 'a int, b int PRIMARY KEY'],
  ['new ones', 'a int, b int', keyed, keyed],
  ['a column that may be empty', 'a int NOT NULL, b int', 'a int, b int', 'a int, b int'],
])('the keys of columns are as offered after a merge with %s', async (_, left, right, expected) => {
  const sides = { left: await read(left), right: await read(right) };
  const options = { matching: 'businessName' } as const;
  const comparison = atOnce(compareModelObjects({ target: exampleTarget, ...sides, options }));
  const { model } = atOnce(mergeModels(comparison, new Map()));
  // Both models are written as DDL before they are compared, so differing ids don't matter.
  expect(await writeDdl(model)).toBe(await writeDdl((await read(expected)).model));
});
