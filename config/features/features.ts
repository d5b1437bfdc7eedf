import { isList } from '../../model/lists.ts';
import { ownValue } from '../../model/objects.ts';
import { checkDependency, type DependencyContext } from '../descriptors/checkDependency.ts';
import type { ConditionalFeature, FeaturesConfig, FeatureValue, TargetConfigs } from '../target.ts';
import { defaultFeatures } from './defaultFeatures.ts';
import type { FeaturePath } from './featurePath.ts';

/** The part of a target that is needed to check features, so that a worker can do so with the features alone. */
export type FeatureOwner = Pick<TargetConfigs, 'featuresConfigJSON'>;

/** Whether a feature is on. A group of features counts as off: its members are checked one by one. */
export const checkFeature = ({ featuresConfigJSON }: FeatureOwner, path: FeaturePath): boolean =>
  isOn(featuresConfigJSON, path, () => false);

/** Like `checkFeature`, but a group is on if one of its members is. */
export const checkIfOneOfFeaturesEnabled = ({ featuresConfigJSON }: FeatureOwner, path: FeaturePath): boolean =>
  isOn(featuresConfigJSON, path, hasMemberOn);

/** The value that the target itself sets (a flag, a text, a number, a list, a group), without any default. */
export const checkStrictlyFeatureByPath = (
  { featuresConfigJSON }: FeatureOwner,
  path: FeaturePath,
): FeatureValue | undefined => {
  let value: FeatureValue | undefined = featuresConfigJSON;
  for (const name of path.split('.')) {
    if (!isGroup(value)) return undefined;
    value = ownValue(value, name);
  }
  return value;
};

/** The same as checkFeature, for a feature that may depend on the field. */
export const checkFeatureOfField = ({ target, path, field, context }: FeatureOfField): boolean => {
  const value = checkStrictlyFeatureByPath(target, path);
  if (!isConditional(value)) return checkFeature(target, path);

  const match = value.dependencies.find(({ dependency }) =>
    checkDependency({ condition: dependency, item: field, context }),
  );
  return (match?.value ?? value.defaultValue) === true;
};

export interface FeatureOfField {
  readonly target: FeatureOwner;
  readonly path: FeaturePath;
  readonly field: object;
  readonly context?: DependencyContext;
}

/** If choices are fields with names, like unions, one parent may have several of the same kind. */
export const canBeMoreThanOneSameChoice = (target: FeatureOwner): boolean =>
  checkFeature(target, 'useChoicesAsStructureTypes') || checkFeature(target, 'enhancedChoices');

/** Whether there is a graph beside the diagram of boxes. A graph database shows it first. */
export const hasGraphDiagram = (target: FeatureOwner): boolean =>
  checkFeature(target, 'graphDB') || checkFeature(target, 'allowGraphAndERDiagrams');

/** A group with details also means that the feature is on, whatever they are: `level` isn't a flag. */
export const hasNestedEntities = (target: FeatureOwner): boolean =>
  Boolean(checkStrictlyFeatureByPath(target, 'nestedCollections'));

/** A plain `nestedCollections: true` would switch on all features below it, but these have to be named. */
export const checkNestingFeature = (
  target: FeatureOwner,
  name: 'isVirtual' | 'hasMultipleParents' | 'standAlone' | 'subclassRelationships',
): boolean => checkStrictlyFeatureByPath(target, `nestedCollections.${name}`) === true;

/** Nested entities can only be arranged in a row or in a column if there is one level of them. */
export const checkIfNestedLayoutChangeEnabled = (target: FeatureOwner): boolean =>
  checkStrictlyFeatureByPath(target, 'nestedCollections.level') === 1;

type GroupRule = (group: FeaturesConfig) => boolean;

const hasMemberOn: GroupRule = (group) =>
  Object.keys(group).some((name) => findState(group, [name], hasMemberOn) === true);

const isOn = (features: FeaturesConfig, path: string, isGroupOn: GroupRule): boolean => {
  const names = path.split('.');
  return findState(features, names, isGroupOn) ?? findState(defaultFeatures, names, isGroupOn) ?? false;
};

/** Returns undefined if these features don't have the path. Then the defaults apply. */
const findState = (features: FeaturesConfig, names: readonly string[], isGroupOn: GroupRule): boolean | undefined => {
  let group = features;
  for (const [index, name] of names.entries()) {
    const value = ownValue(group, name);
    if (value === undefined) return undefined;
    if (value === true) return true;
    if (!isGroup(value)) {
      const isLastButOne = index === names.length - 2;
      return isLastButOne && isList(value) && value.includes(names[index + 1] ?? '');
    }
    group = value;
  }
  return isGroupOn(group);
};

const isConditional = (value: FeatureValue | undefined): value is ConditionalFeature =>
  isGroup(value) && Array.isArray(value['dependencies']) && 'defaultValue' in value;

const isGroup = (value: FeatureValue | undefined): value is FeaturesConfig =>
  typeof value === 'object' && value !== null && !isList(value);

/** Whether it is off altogether. A group or a list under `enableReverseEngineering` only chooses kinds of sources. */
export const isReverseEngineeringOff = (target: FeatureOwner): boolean =>
  checkFeature(target, 'disableReverseEngineering') ||
  checkStrictlyFeatureByPath(target, 'enableReverseEngineering') === false;
