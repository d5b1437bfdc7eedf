import type { defaultFeatures } from './defaultFeatures.ts';

/** Names of features, joined by dots: "relationships.hasData". Typed, since a misspelt one would just be off. */
export type FeaturePath = PathsIn<typeof defaultFeatures> | FeatureWithoutDefault;

type PathsIn<Group> = {
  [Name in keyof Group & string]: Group[Name] extends readonly unknown[]
    ? Name
    : Group[Name] extends object
      ? Name | `${Name}.${PathsIn<Group[Name]>}`
      : Name;
}[keyof Group & string];

/** What some targets set, and all others leave off. */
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
  /** Beside the one before: a child that leaves its last parent stays in the model. */
  | 'nestedCollections.standAlone'
  | 'nestedCollections.subclassRelationships'
  | 'relationships.compositeRelationships.allowRelationshipsForNonPrimaryKey'
  | 'relationships.compositeRelationships.allowRelationshipsByProperties'
  | `disableNamingConvention.${'model' | 'container' | 'entity' | 'field' | 'relationship'}Level`
  | 'collapseEntityAttributesInRE.entityDTD'
  | 'collapseEntityAttributesInRE.modelDefinitions'
  /** By kind of source. */
  | `enableReverseEngineering.${string}`
  /** By menu command. */
  | `enableForwardEngineering.${string}`;
