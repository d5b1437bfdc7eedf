/*
 * Turns the raw configuration of a target into the levels that the rest of the program reads. The
 * getters for the model, containers and entities switch off naming conventions where a feature
 * says so, add tabs and reference properties common to all targets, and localize the result as the
 * last step. Views are just localized, and fields get their own treatment of nested keys. Results
 * are memoized per target, so changes made to a target's configuration afterwards have no effect
 * on them.
 */
import { mapValues } from '../../common/records.ts';
import { ownValue } from '../../model/objects.ts';
import { isFixedAsKey, keyFields } from './fields/keyFields.ts';
import { disableField, fieldSourceProperties } from './shared/fieldSources.ts';
import { modelLineageTab } from './shared/modelSources.ts';
import { equals } from '../descriptors/conditions.ts';
import type { FieldLevelConfig } from '../descriptors/fieldLevelConfig.ts';
import type { ConfigTab, LevelConfig } from '../descriptors/levelConfig.ts';
import type { PropertyDescriptor } from '../descriptors/propertyDescriptor.ts';
import { checkFeature, checkStrictlyFeatureByPath } from '../features/features.ts';
import { disableNamingConvention } from '../features/namingConvention.ts';
import { memoize } from '../../common/memoize.ts';
import type { TargetConfigs } from '../target.ts';
import { addReferenceProperties } from './addReferenceProperties.ts';
import { expandContainerLevelKeys } from './containerLevelKeys.ts';
import { localizeDescriptorsByType, localizeFieldTab, localizeTab } from './localize.ts';
import { containerProperties } from './shared/containerProperties.ts';
import { entityProperties } from './shared/entityProperties.ts';
import { modelProperties } from './shared/modelProperties.ts';
import { subclassRelationships } from './shared/subclassProperties.ts';

/**
 * The levels of a target with the target's words, and with everything that all targets have. Each is created once for a
 * target.
 */
export const getModelLevel = memoize((target: TargetConfigs): LevelConfig => {
  // Destructuring gives undefined for a tab that the target lacks, which the filter at the end
  // removes.
  const [details, relationships, ...otherTabs] = withNamingConvention(target.dbLevelConfigJSON, {
    isDisabled: checkFeature(target, 'disableNamingConvention.modelLevel'),
    dictionary: modelProperties,
  });
  // A strict comparison, so a value that is merely truthy doesn't add the group of subclass
  // relationships.
  const hasSubclasses =
    relationships && checkStrictlyFeatureByPath(target, 'nestedCollections.subclassRelationships') === true;
  // Copies the tab and its list, as pushing into them would change the target's own configuration.
  const second = hasSubclasses
    ? { ...relationships, structure: [...relationships.structure, subclassRelationships] }
    : relationships;
  // Other code expects the relationships on the second tab.
  const tabs = [details, second, modelLineageTab, ...otherTabs, optionsTab([modelProperties.color])];
  return tabs.filter((tab) => tab !== undefined).map((tab) => localizeTab(target, tab));
});

export const getContainerLevel = memoize((target: TargetConfigs): LevelConfig => {
  // Keys are expanded first, so that naming conventions are switched off in the expanded tabs too.
  const level = withNamingConvention(expandContainerLevelKeys(target.bucketLevelConfigJSON), {
    isDisabled: checkFeature(target, 'disableNamingConvention.containerLevel'),
    dictionary: containerProperties,
  });
  const referenceProperties = [containerProperties.refPath, containerProperties.referenceDescription];
  const options = optionsTab([containerProperties.color, containerProperties.fontStyle]);
  // The options tab joins after the reference properties are added, so addReferenceProperties
  // doesn't see it, but it is still localized.
  return [...addReferenceProperties(level, referenceProperties), options].map((tab) => localizeTab(target, tab));
});

export const getEntityLevel = memoize((target: TargetConfigs): LevelConfig => {
  const level = withNamingConvention(target.collectionLevelConfigJSON, {
    isDisabled: checkFeature(target, 'disableNamingConvention.entityLevel'),
    dictionary: entityProperties,
  });
  // Unless the feature for entities in model definitions is on, the path to a model is bound to
  // references whose refType is 'model'. The spread makes a copy, so the shared descriptor keeps
  // its own condition.
  const referenceProperties = [
    entityProperties.refPath,
    checkFeature(target, 'enableEntitiesForModelDefinitions')
      ? entityProperties.modelRefPath
      : { ...entityProperties.modelRefPath, dependency: equals('refType', 'model') },
    entityProperties.externalRefPath,
    entityProperties.referenceDescription,
  ];
  const tabs = [...addReferenceProperties(level, referenceProperties), entityLineageTab, entityOptionsTab];
  return tabs.map((tab) => localizeTab(target, tab));
});

export const getViewLevel = memoize((target: TargetConfigs): LevelConfig =>
  target.viewLevelConfigJSON.map((tab) => localizeTab(target, tab)),
);

export const getFieldLevel = memoize((target: TargetConfigs): FieldLevelConfig => {
  const level = target.fieldConfiguration;
  // Where nested keys aren't restricted, the condition that disables the primary key is swapped
  // for a laxer one in the list of every type.
  const structure = checkFeature(target, 'restrictNestedFieldsAsPrimaryKey')
    ? level.structure
    : mapValues(level.structure, (descriptors) => descriptors.map(allowNestedKey));
  // Here tabs is set to an empty list if the target has none.
  return {
    ...level,
    structure: localizeDescriptorsByType(target, structure),
    tabs: level.tabs?.map((tab) => localizeFieldTab(target, tab)) ?? [],
  };
});

/**
 * Recognizes the primary key by the identity of its condition, so variants that spread
 * keyFields.primaryKey are matched as well. That condition must stay defined: if it were
 * undefined, every descriptor without a condition would match and get isFixedAsKey.
 */
const allowNestedKey = (descriptor: PropertyDescriptor): PropertyDescriptor =>
  descriptor.disabledOnCondition === keyFields.primaryKey.disabledOnCondition
    ? { ...descriptor, disabledOnCondition: isFixedAsKey }
    : descriptor;

/** The properties of a type on the first tab. A model may have types that its target doesn't know. */
export const getPropertiesOfType = (target: TargetConfigs, type: string): readonly PropertyDescriptor[] =>
  ownValue(getFieldLevel(target).structure, type) ?? [];

/** The properties of every field. With these, a field of an unknown type can still be renamed, and get another type. */
export const getPropertiesOfAnyType = memoize((target: TargetConfigs): readonly PropertyDescriptor[] => {
  const isTypeSelect = ({ fieldType }: PropertyDescriptor): boolean => fieldType === 'addableSelect';
  // Types whose list has no select for the type are left out, so that they can't narrow down what
  // counts as shared.
  const ofTypes = Object.values(getFieldLevel(target).structure).filter((descriptors) =>
    descriptors.some(isTypeSelect),
  );
  // Compares keywords, not objects, because types may use different descriptors for the same
  // property. With the lists name, type, mode and name, type, the shared ones are name and type.
  const isShared = ({ fieldKeyword }: PropertyDescriptor): boolean =>
    ofTypes.every((descriptors) => descriptors.some((other) => other.fieldKeyword === fieldKeyword));

  // Order and descriptors come from the first type. Its type select is kept regardless, since the
  // keyword may be 'type' in one list and 'childType' in another and then wouldn't count as
  // shared. Without any suitable type, the result is empty.
  return (ofTypes[0] ?? []).filter((descriptor) => isTypeSelect(descriptor) || isShared(descriptor));
});

/** How an item is drawn. Documentation leaves this out, since it isn't about the data. */
const optionsTab = (structure: readonly PropertyDescriptor[]): ConfigTab => ({
  tabName: 'PROPERTIES_PANE___TAB_OPTIONS',
  structure,
  documentation: false,
});

/**
 * Created when the module loads, so optionsTab has to be declared above it. The getters can use
 * both from further up because they run later.
 */
const entityOptionsTab = optionsTab([
  entityProperties.color,
  entityProperties.autoHeight,
  entityProperties.autoWidth,
  entityProperties.fontStyle,
]);

/** The sources of an entity are those of its fields, so they can't be edited here. */
const entityLineageTab: ConfigTab = {
  tabName: 'PROPERTIES_PANE___LINEAGE',
  system: true,
  structure: fieldSourceProperties.map((descriptor) =>
    descriptor.fieldKeyword === 'sources'
      ? { ...disableField(descriptor), isCollapsedForcefully: true, isReversed: false }
      : descriptor,
  ),
};

/**
 * Returns the level itself if conventions are on, and copies of its tabs otherwise.
 */
const withNamingConvention = (
  level: LevelConfig,
  { isDisabled, dictionary }: { readonly isDisabled: boolean; readonly dictionary: NamedProperties },
): LevelConfig =>
  isDisabled ? level.map((tab) => ({ ...tab, structure: disableNamingConvention(tab.structure, dictionary) })) : level;

/**
 * The part that the dictionaries of the model, containers and entities must have in common to be
 * passed here.
 */
interface NamedProperties {
  readonly oldName: PropertyDescriptor;
}
