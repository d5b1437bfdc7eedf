const setOf = (words: string): ReadonlySet<string> => new Set(words.trim().split(/\s+/));

/** Keys whose values are words of the application that describe the structure of the model. */
export const keysOfApplicationWords = setOf(`
  appTarget dbVendor dbVersion persistenceSchemaVersion pluginVersion pluginEngineVersion
  entityType definitionEntityType roleType structureType multipleParentType refType choice conditional fileType
  relationshipType parentCardinality childCardinality relationshipOnDelete relationshipOnUpdate
  compositeKey namingConvention displayNameFromField`);

/**
 * Keys whose values are mostly words of the target, but may be any text from a file or a person, such as a special
 * format.
 */
export const keysOfTargetWords = setOf(
  'type childType mode subtype synonym physicalType format kind level snippet $schema untoldType untoldMode',
);

/** Keys that the application stores in models, and that the configuration of a target needn't mention. */
export const applicationWords = setOf(`
  reference definitions choice conditional conditionalItem multiple multipleDocument multipleArray joinSubquery
  bucket entity field view annotation rectangle absolute relative backgroundColor color rgba
  diagramView modelDefinition stage shape sides`);

/** Keys whose values were written by people, even if they look like ids or words of the target. */
export const writtenKeys = setOf('name code modelName collectionName title description comments sampleName');

/** Keys whose values are data, in any form. */
export const valueKeys = setOf('sample default const examples enum');

/**
 * Keys that are removed: marks are computed again, lineage consists of names and paths, functions that generate data
 * wouldn't work any more, and a server's statistics don't fit the copy.
 */
export const droppedKeys = setOf(`
  error validationErrors sources fakerFunction idToNameHashTable modelSourceMeta directory validatorOnServer
  sourceDigests lastReading importedWorkbooks formerIds nameInTexts restingDifferences restingRelationships missingFields`);

export const referenceWords = setOf(`
  model external vodaravo collection definitions defs properties patternproperties items file http https json`);

export const sqlWords = setOf(`
  select distinct from where join inner left right full outer cross on as and or not null is in like between case when
  then else end group order by having union all with limit asc desc true false`);
