/*
 * Checks which branches a search offers, and in which order: a new one, then remote ones, then
 * local ones.
 */
import { expect, test } from 'vitest';
import { getBranchOptions } from './branchOptions.ts';

const branches = {
  currentBranch: { name: 'main' },
  localBranches: [{ name: 'main', published: 'origin/main' }, { name: 'orders' }],
  remoteBranches: ['origin/main', 'origin/prices', 'origin/orders-2'],
};

// "MAIN" finds main whatever the case, yet still offers a new branch, as only an exact name
// prevents that. origin/main is left out, being published by main.
test.each([
  ['', ['local main', 'local orders']],
  ['ord', ['create ord', 'remote origin/orders-2', 'local orders']],
  [' orders ', ['remote origin/orders-2', 'local orders']],
  ['MAIN', ['create MAIN', 'local main']],
  ['price', ['create price', 'remote origin/prices']],
])('who types "%s" can go to what is called so, or begin it', (search, expected) => {
  expect(getBranchOptions(branches, search).map(({ kind, value }) => `${kind} ${value}`)).toEqual(expected);
});
