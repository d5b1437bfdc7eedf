import { isList } from '../../model/lists.ts';
import { ownValue } from '../../model/objects.ts';
import { checkDependency, type DependencyContext } from '../descriptors/checkDependency.ts';
import type { ConditionalFeature, FeaturesConfig, FeatureValue, TargetConfigs } from '../target.ts';
import { defaultFeatures } from './defaultFeatures.ts';
import type { FeaturePath } from './featurePath.ts';

/** All that a question about features needs of a target, so that a worker can ask with the features alone. */
export type FeatureOwner = Pick<TargetConfigs, 'featuresConfigJSON'>;

/** Whether a feature is on. A group of features is not: its members are asked one by one. */
export const checkFeature = ({ featuresConfigJSON }: FeatureOwner, path: FeaturePath): boolean =>
  isOn(featuresConfigJSON, path, () => false);

/** As checkFeature, but a group is on as soon as one of its members is. */
export const checkIfOneOfFeaturesEnabled = ({ featuresConfigJSON }: FeatureOwner, path: FeaturePath): boolean =>
  isOn(featuresConfigJSON, path, hasMemberOn);

/** What the target itself says (a flag, a text, a number, a list, a group), without any default. */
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

/** As checkFeature, for a feature that a target may make depend on the field it is asked for. */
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

/** Where a choice is a field with a name, as a union is, one parent may have several of a kind. */
export const canBeMoreThanOneSameChoice = (target: FeatureOwner): boolean =>
  checkFeature(target, 'useChoicesAsStructureTypes') || checkFeature(target, 'enhancedChoices');

/** A graph database opens on its graph. Any other target may offer one beside its diagram of boxes. */
export const hasGraphDiagram = (target: FeatureOwner): boolean =>
  checkFeature(target, 'graphDB') || checkFeature(target, 'allowGraphAndERDiagrams');

/** A group of details says so too, whatever they are: `level` is no flag. */
export const hasNestedEntities = (target: FeatureOwner): boolean =>
  Boolean(checkStrictlyFeatureByPath(target, 'nestedCollections'));

/** A plain `nestedCollections: true` would switch on all that is below it. These have to be asked for by name. */
export const checkNestingFeature = (
  target: FeatureOwner,
  name: 'isVirtual' | 'hasMultipleParents' | 'standAlone' | 'subclassRelationships',
): boolean => checkStrictlyFeatureByPath(target, `nestedCollections.${name}`) === true;

/** Nested entities one level deep can be laid out in a row or in a column; deeper ones can't. */
export const checkIfNestedLayoutChangeEnabled = (target: FeatureOwner): boolean =>
  checkStrictlyFeatureByPath(target, 'nestedCollections.level') === 1;

type GroupRule = (group: FeaturesConfig) => boolean;

const hasMemberOn: GroupRule = (group) => Object.keys(group).some((name) => walk(group, [name], hasMemberOn) === true);

const isOn = (features: FeaturesConfig, path: string, isGroupOn: GroupRule): boolean => {
  const names = path.split('.');
  return walk(features, names, isGroupOn) ?? walk(defaultFeatures, names, isGroupOn) ?? false;
};

/** Undefined where the path leads to a name that isn't there: only then do the defaults count. */
const walk = (features: FeaturesConfig, names: readonly string[], isGroupOn: GroupRule): boolean | undefined => {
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

/** Altogether. A group or a list under `enableReverseEngineering` only chooses among the kinds of source. */
export const isReverseEngineeringOff = (target: FeatureOwner): boolean =>
  checkFeature(target, 'disableReverseEngineering') ||
  checkStrictlyFeatureByPath(target, 'enableReverseEngineering') === false;
