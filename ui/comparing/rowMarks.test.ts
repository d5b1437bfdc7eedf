/*
 * Checks which marks one row gets in the left, merged and right columns, before and after a
 * decision about it. One comparison serves all the cases; each case merges it with its own
 * decisions, asks getItemInColumn whether the row is there, and hands the answer to
 * getColumnMarks.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { mergeModels } from '../../compare/merging/mergeModels.ts';
import type { Decisions } from '../../compare/visual/comparison.ts';
import { compareModelObjects } from '../../compare/visual/compareModels.ts';
import { decideFor } from '../../compare/visual/decisions.ts';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import { shopLayout as layout, shopModel } from '../../testing/exampleShop.ts';
import { getColumnMarks, getItemInColumn } from './rowMarks.ts';
import { listShownRows } from './shownRows.ts';

const [customers, orders] = shopModel.collections!;
/**
 * Keeps its id, so it is matched with the left one and counts as modified.
 */
const changed = { ...customers!, description: 'New' };
/**
 * A new id makes this an added collection, and orders, which the right side lacks, a deleted one.
 */
const invoices = { ...orders!, id: 'invoices', collectionName: 'invoices', properties: [] };
const left = { model: { ...shopModel, relationships: [], views: [] }, layout };
const right = { model: { ...left.model, collections: [changed, invoices] }, layout };
const comparison = atOnce(compareModelObjects({ target: mongoDbTarget, left, right }));
const rowOf = (key: string) => comparison.differences.find((row) => row.key === key)!;

// Expected marks stand in the order left, merged, right. Taking the left side of customers clears
// the merged mark, as nothing changes there. The deleted orders is kept in the merged model until
// the right side is taken, which makes it a ghost there too.
test.each<[string, Decisions, readonly string[]]>([
  ['customers', new Map(), ['modified', 'modified', 'modified']],
  ['customers', decideFor(new Map(), [rowOf('customers')], 'left'), ['modified', '', 'modified']],
  ['orders', new Map(), ['deleted', 'kept', 'ghost']],
  ['orders', decideFor(new Map(), [rowOf('orders')], 'right'), ['deleted', 'ghost', 'ghost']],
  ['invoices', new Map(), ['ghost', 'added', 'added']],
])('"%s" is marked in each column as it is there', (key, decisions, expected) => {
  const shown = listShownRows(comparison.root, { filter: 'all', folds: new Map() }).find(({ row }) => row.key === key)!;
  const merged = atOnce(mergeModels(comparison, decisions)).model;
  const marks = (['left', 'merged', 'right'] as const).map((column) => {
    const place = { comparison, shown, column, decisions, merged, isUpdate: false, showsDeviations: false };
    // An empty text means that the row is there without a mark, unlike a ghost, which isn't there.
    return getColumnMarks(place, getItemInColumn(place) !== undefined).join(' ');
  });

  expect(marks).toEqual(expected);
});
