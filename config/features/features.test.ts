/*
 * Pins down how a target's feature settings are read, with small made-up targets. `checkFeature`
 * gives a plain yes or no and falls back to `defaultFeatures`, while the strict look-up returns
 * the target's own value or undefined. The group check looks at the members below a path, and the
 * field check lets conditions on a field decide.
 */
import { describe, expect, test } from 'vitest';
import type { FeaturesConfig } from '../target.ts';
import type { FeaturePath } from './featurePath.ts';
import {
  checkFeature,
  checkFeatureOfField,
  checkIfOneOfFeaturesEnabled,
  checkStrictlyFeatureByPath,
  hasNestedEntities,
} from './features.ts';

const targetWith = (featuresConfigJSON: FeaturesConfig) => ({ featuresConfigJSON });

describe('checkFeature', () => {
  // An object and a list differ in what they leave out. With `{}` the member `excel` keeps its
  // default, true, but the list `['jsonSchema']` is complete, so `excel` is off there despite that
  // default.
  test.each<[case_: string, features: FeaturesConfig, path: FeaturePath, isOn: boolean]>([
    ['a feature that is on', { graphDB: true }, 'graphDB', true],
    ['a default that is on', {}, 'enableForwardEngineering.excel', true],
    ['off wins over a default that is on', { enableReverseEngineering: false }, 'enableReverseEngineering', false],
    ['a group that is on as a whole', { disableNamingConvention: true }, 'disableNamingConvention.fieldLevel', true],
    ['a group is not on by itself', { relationships: { hasData: true } }, 'relationships', false],
    ['a member of a group', { relationships: { hasData: true } }, 'relationships.hasData', true],
    ['a missing member falls back', { relationships: { hasData: true } }, 'relationships.connectOnFieldLevel', false],
    ['a missing member falls back', { enableForwardEngineering: {} }, 'enableForwardEngineering.excel', true],
    ['a listed member', { enableForwardEngineering: ['jsonSchema'] }, 'enableForwardEngineering.jsonSchema', true],
    ['a member not listed', { enableForwardEngineering: ['jsonSchema'] }, 'enableForwardEngineering.excel', false],
    ['below a list', { enableForwardEngineering: ['jsonSchema'] }, 'enableForwardEngineering.jsonSchema.x', false],
    ['a number is no flag', { nestedCollections: { level: 1 } }, 'nestedCollections.level', false],
    ['a source of a default that is on as a whole', {}, 'enableReverseEngineering.vodaravo', true],
    ['a name of every object', {}, 'toString' as FeaturePath, false],
  ])('%s', (_, features, path, isOn) => {
    expect(checkFeature(targetWith(features), path)).toBe(isOn);
  });
});

test('a group counts as on when one of its members is, however deep', () => {
  const target = targetWith({ views: { includeViews: false }, forwardEngineering: { jsonData: { enableBson: true } } });

  // The only member that is on lies two levels down, at `jsonData.enableBson`.
  expect(checkIfOneOfFeaturesEnabled(target, 'forwardEngineering')).toBe(true);
  expect(checkIfOneOfFeaturesEnabled(target, 'views')).toBe(false);
  // The target doesn't set this group, so its defaults count, and several of them, such as
  // `jsonDocument`, are true.
  expect(checkIfOneOfFeaturesEnabled(target, 'enableForwardEngineering')).toBe(true);
});

test('the strict look-up gives what the target says and never a default', () => {
  const target = targetWith({ nestedCollections: { level: 1 }, disableNamingConvention: true });

  expect(checkStrictlyFeatureByPath(target, 'nestedCollections.level')).toBe(1);
  // A level of 1 is enough here, although `checkFeature` doesn't take the same number for a flag.
  expect(hasNestedEntities(target)).toBe(true);
  // Only the whole group is set. `checkFeature` passes that on to its members, the strict look-up
  // doesn't.
  expect(checkStrictlyFeatureByPath(target, 'disableNamingConvention.fieldLevel')).toBeUndefined();
  expect(checkStrictlyFeatureByPath(target, 'enableReverseEngineering')).toBeUndefined();
});

test('a feature can depend on the field: the first condition that holds decides', () => {
  const target = targetWith({
    disableMultipleTypes: {
      dependencies: [
        { dependency: { key: 'type', value: 'union' }, value: false },
        { dependency: { key: 'type', exist: true }, value: true },
      ],
      defaultValue: false,
    },
  });
  const isDisabledFor = (field: object) => checkFeatureOfField({ target, path: 'disableMultipleTypes', field });

  // A union meets both conditions, so their order matters: the first gives false. A string only
  // meets the second, which gives true. Without a type neither holds, and `defaultValue` gives
  // false.
  expect([{ type: 'union' }, { type: 'string' }, {}].map(isDisabledFor)).toEqual([false, true, false]);
});
