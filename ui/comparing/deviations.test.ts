/*
 * Checks which fields of a derived table get a deviation mark, given the differences stored with
 * the table's own row.
 */
import { expect, test } from 'vitest';
import type { ComparedRow } from '../../compare/visual/comparison.ts';
import type { ReferenceDiff } from '../../model/field.ts';
import { getDeviationMark } from './deviations.ts';
import type { ShownRow } from './shownRows.ts';

test('a table that follows a polyglot one differs from it in what a person has changed, not in its foreign keys', () => {
  const reference = { id: 'orders', type: 'reference' };
  // `customer` has only keys that link it to a relationship, which don't count as changes. `note`
  // has a `length` besides its id, and that does.
  const referenceDiff: ReferenceDiff = {
    id: 'orders',
    properties: [
      { id: 'customer', parentRelationship: 'buys', relationshipType: 'Foreign Key' },
      { id: 'note', length: 40 },
    ],
  };
  const stored = { ...reference, referenceDiff };
  const toRow = (id: string, more: object = {}) => ({ category: 'field', item: { id }, ...more }) as ComparedRow;
  const parent: ShownRow = { row: toRow('orders', { category: 'collection', stored: { left: stored } }), lines: '' };
  const marks = ['customer', 'note', 'number'].map((id) =>
    getDeviationMark({ row: toRow(id), parent, lines: '1' }, 'left'),
  );
  // `number` isn't among the stored differences at all, so no deviation is found for it.
  expect(marks).toEqual([undefined, 'referenceDiffModified', undefined]);
});
