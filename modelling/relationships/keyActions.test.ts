/*
 * Checks how fitKeyActions converts, drops or keeps the rules of a foreign key for two targets.
 */
import { expect, test } from 'vitest';
import { jsonTarget } from '../../config/builtInTargets.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { fitKeyActions } from './keyActions.ts';

test('a rule that the target doesn’t have becomes the one that refuses too, or none', () => {
  const actions = { relationshipOnDelete: 'RESTRICT', relationshipOnUpdate: 'ARCHIVE', relationshipMatch: 'FULL' };
  expect(fitKeyActions(exampleTarget, actions)).toEqual({
    relationshipOnDelete: 'NO ACTION',
    relationshipMatch: 'FULL',
  });
  // Where a target offers no options for an action, its value stays, even ARCHIVE.
  expect(fitKeyActions(jsonTarget, actions)).toEqual(actions);
});
