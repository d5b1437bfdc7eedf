import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { emptyLayout } from '../../model/layout.ts';
import { modelOfDdl, outlineTables } from '../../testing/exampleDdl.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { changeDifference } from '../visual/decisions.ts';
import { compareVersions } from './compareVersions.ts';
import { mergeModels } from './mergeModels.ts';

test.each([
  ['PRIMARY KEY (a, b)', 'PRIMARY KEY (a, plant), UNIQUE (b, plant)'],
  ['CONSTRAINT pk PRIMARY KEY (a, b)', 'CONSTRAINT pk PRIMARY KEY (a, plant), CONSTRAINT uk UNIQUE (b, plant)'],
  ['PRIMARY KEY (a)', 'PRIMARY KEY (a, plant)'],
  ['PRIMARY KEY (a)', 'PRIMARY KEY (plant)'],
])('a table with %s has no shorter key without the new column of %s', async (own, other) => {
  const [left, right] = await Promise.all(
    [`a int, b int, ${own}`, `a int, b int, plant int, ${other}`].map(async (columns) => ({
      model: await modelOfDdl(`CREATE TABLE t (${columns});`),
      layout: emptyLayout,
    })),
  );
  const request = { target: exampleTarget, left: left!, right: right!, options: { matching: 'businessName' } } as const;
  const comparison = atOnce(compareVersions(request));
  const plant = comparison.differences.find(({ item }) => item.name === 'plant')!;
  const decisions = changeDifference(new Map(), plant, { resolution: false });

  expect(outlineTables(atOnce(mergeModels(comparison, decisions)).model)).toEqual(outlineTables(left!.model));
});
