/*
 * Checks the joined base for two sides that were merged both ways before. Two origins are joined
 * over their common predecessor, the sides are compared with the result, and the proposed merge is
 * read back as a list of names. An expected `undefined` means that a person has to be asked.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import type { Document } from '../../model/document.ts';
import { emptyLayout } from '../../model/layout.ts';
import { compareWithBase } from './compareWithBase.ts';
import { joinOrigins } from './joinOrigins.ts';
import { mergeModels } from './mergeModels.ts';

/**
 * The collection keeps the id `a` whatever its name, so another name counts as a renaming of the
 * same object. Fields have their names as ids.
 */
const shopOf = (collectionName: string, ...fields: readonly string[]): Document => {
  const properties = fields.map((name) => ({ id: name, name, type: 'string' }));
  return {
    model: {
      id: 'shop',
      modelName: 'Shop',
      appTarget: 'MONGODB',
      collections: [{ id: 'a', type: 'object', collectionName, properties }],
    },
    layout: emptyLayout,
  };
};

const before = shopOf('a', 'id', 'old');

test.each([
  {
    what: 'what each side has named in its own way is asked about',
    origins: [shopOf('mine', 'id', 'old'), shopOf('theirs', 'id', 'old')],
    sides: [shopOf('mine', 'id', 'old', 'new'), shopOf('theirs', 'id', 'old')],
    expected: undefined,
  },
  {
    what: 'what both knew and one has taken back is taken back',
    origins: [shopOf('b', 'id', 'old'), shopOf('a', 'id', 'old', 'added')],
    sides: [shopOf('b', 'id', 'old', 'added'), shopOf('a', 'id', 'old')],
    expected: ['a', 'id', 'old'],
  },
  {
    what: 'what both had lost and one has brought back is there',
    origins: [shopOf('a', 'id'), shopOf('a', 'id', 'old', 'added')],
    sides: [shopOf('a', 'id', 'added', 'new'), shopOf('a', 'id', 'old', 'added')],
    expected: ['a', 'id', 'old', 'added', 'new'],
  },
])('after two branches were merged both ways, $what', ({ origins, sides, expected }) => {
  // The order in which the origins are joined must not matter, while the sides stay as they are.
  // In the second case both orders give b, id, old, added as the base, so the right side has taken
  // back both the name and `added`.
  for (const [first, second] of [
    [0, 1],
    [1, 0],
  ] as const) {
    const base = atOnce(joinOrigins({ target, left: origins[first]!, right: origins[second]! }, before));
    const request = { target, left: sides[0]!, right: sides[1]! };
    const { comparison, decisions } = atOnce(compareWithBase(request, base));
    const isAsked = comparison.differences.some(({ isConflict }) => isConflict);
    const [shop] = atOnce(mergeModels(comparison, decisions)).model.collections ?? [];
    const merged = [shop?.collectionName, ...(shop?.properties ?? []).map(({ name }) => name)];
    expect(isAsked ? undefined : merged).toEqual(expected);
  }
});

test('what stays in dispute through several such merges is asked about in the end', () => {
  const left = shopOf('mine', 'id', 'old');
  const right = shopOf('theirs', 'id', 'old');
  const earlier = atOnce(joinOrigins({ target, left, right }, before));
  // The first result is the predecessor here, so the dispute about the name has to outlast a
  // second round.
  const base = atOnce(joinOrigins({ target, left, right }, earlier));
  const { differences } = atOnce(compareWithBase({ target, left, right }, base)).comparison;
  expect(differences.map(({ item, isConflict }) => [item.id, isConflict])).toEqual([['a', true]]);
});
