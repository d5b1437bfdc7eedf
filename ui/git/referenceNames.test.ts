/*
 * Checks which names pass as the name of a branch. Each refused name but the empty one breaks
 * exactly one rule, so a failing row points to it.
 */
import { expect, test } from 'vitest';
import { isReferenceName } from './referenceNames.ts';

test.each([
  ['feature/new-model', true],
  ['v1.0', true],
  ['Größe', true],
  ['', false],
  ['new model', false],
  ['a\tb', false],
  ['/a', false],
  ['a/', false],
  ['a..b', false],
  ['a@{1}', false],
  ['a/.b', false],
  ['a.lock/b', false],
  ['@', false],
  // Git would take it for an option.
  ['--force', false],
])('%j as the name of a branch: %s', (name, isAllowed) => expect(isReferenceName(name)).toBe(isAllowed));
