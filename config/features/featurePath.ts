import type { defaultFeatures } from './defaultFeatures.ts';

/**
 * Names of features, joined by dots: "relationships.hasData". They are typed, since a misspelt one would just be off.
 */
export type FeaturePath = PathsIn<typeof defaultFeatures> | FeatureWithoutDefault;

type PathsIn<Group> = {
  [Name in keyof Group & string]: Group[Name] extends readonly unknown[]
    ? Name
    : Group[Name] extends object
      ? Name | `${Name}.${PathsIn<Group[Name]>}`
      : Name;
}[keyof Group & string];

/** Features that only some targets set, and that are off for all others. */
type FeatureWithoutDefault =
  | 'apiTarget'
  | 'enableEntitiesForModelDefinitions'
  | 'enableKeysMultipleAbrr'
  | 'disableChildren.entityLevel'
  | 'views.enabled'
  | 'views.includeViews'
  | 'views.includeGraphConnections'
  | 'views.viewLevel'
  | 'nestedCollections.level'
  | 'nestedCollections.isVirtual'
  | 'nestedCollections.hasMultipleParents'
  /** In addition to the previous one: a child without any parent stays in the model. */
  | 'nestedCollections.standAlone'
  | 'nestedCollections.subclassRelationships'
  | 'relationships.compositeRelationships.allowRelationshipsForNonPrimaryKey'
  | 'relationships.compositeRelationships.allowRelationshipsByProperties'
  | `disableNamingConvention.${'model' | 'container' | 'entity' | 'field' | 'relationship'}Level`
  | 'collapseEntityAttributesInRE.entityDTD'
  | 'collapseEntityAttributesInRE.modelDefinitions'
  /** One for each kind of source. */
  | `enableReverseEngineering.${string}`
  /** One for each menu command. */
  | `enableForwardEngineering.${string}`;
