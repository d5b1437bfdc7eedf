/*
 * Runs the same criteria texts past isCriteria for MongoDB and for a plugin's target, as only the
 * former may use shell syntax.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { isCriteria } from './criteria.ts';

// An empty text passes for both, while an array fails for both although it is valid JSON.
test.each([
  ['', true, true],
  ['{"status": {"$in": ["a, b: c", -1.5]}}', true, true],
  [
    '{status: \'it\\\'s "new"\', $or: [{at: {$gt: ISODate("2026-01-01")}}, {by: new ObjectId()}], name: /^a\\/b/i,}',
    true,
    false,
  ],
  ['{status: }', false, false],
  ['{"a": 1', false, false],
  ['[1]', false, false],
])('%s narrows the sample of MongoDB: %s, that of a plugin: %s', (text, isOfMongoDb, isOfPlugin) => {
  expect([isCriteria(mongoDbTarget, text), isCriteria(exampleTarget, text)]).toEqual([isOfMongoDb, isOfPlugin]);
});
