/*
 * Checks how typed options are matched against what a target offers: letter case is forgiven, a
 * missing value gets a default, and anything else throws a message that lists the possible values
 * where there are some.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import { builtInRegistry } from '../../config/registry/targetRegistry.ts';
import { validateEntityHandling, validateNormalization, validateTarget, validateTargetVersion } from './checks.ts';

test('a target is found in any letter case', () => {
  expect(validateTarget(builtInRegistry, 'MongoDb')).toBe(target);
  expect(() => validateTarget(builtInRegistry, 'Mongo')).toThrow(/no such target.* Mongo\. Possible values: .*MONGODB/);
});

test('what is read goes to a place that the target has for it', () => {
  // With nothing typed, the first destination wins, so the order of the list matters. An empty
  // list means that the target can't take this kind of input, and even `erd` is refused.
  const check = (typed: string | undefined, destinations = ['ERD', 'DEFINITIONS']) =>
    validateEntityHandling({ target, reType: 'yaml', destinations, typed });
  expect([check(undefined), check('definitions')]).toEqual(['ERD', 'DEFINITIONS']);
  expect(() => check('both')).toThrow('Entity handling BOTH is not valid. Possible value(s): ERD, DEFINITIONS');
  expect(() => check('erd', [])).toThrow('MONGODB does not support yaml reverse-engineering');
});

test('normalizing definitions is a mistake only where the person asked for it', () => {
  expect(validateNormalization({ typed: undefined, byDefault: true, entityHandling: 'ERD' })).toBe(true);
  // The same pair of settings gives false when it comes from the default and throws when it was
  // typed.
  expect(validateNormalization({ typed: undefined, byDefault: true, entityHandling: 'DEFINITIONS' })).toBe(false);
  expect(() => validateNormalization({ typed: true, byDefault: true, entityHandling: 'DEFINITIONS' })).toThrow('only');
});

test('a version is one that the target lists', () => {
  expect(validateTargetVersion(target, 'v7.x')).toBe('v7.x');
  expect(() => validateTargetVersion(target, '7')).toThrow(/^Please check MONGODB version you specified, .*v7\.x/);
  // A target that lists no versions refuses any typed version with a message of its own.
  expect(() => validateTargetVersion({ ...target, dbLevelConfigJSON: [] }, '7')).toThrow('not applicable');
});
