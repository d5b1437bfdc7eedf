const setOf = (words: string): ReadonlySet<string> => new Set(words.trim().split(/\s+/));

/** Their values are the application's own words, and tell how the model is built. */
export const structuralKeys = setOf(`
  appTarget dbVendor dbVersion persistenceSchemaVersion pluginVersion pluginEngineVersion
  entityType definitionEntityType roleType structureType multipleParentType refType choice conditional fileType
  relationshipType parentCardinality childCardinality relationshipOnDelete relationshipOnUpdate
  compositeKey namingConvention displayNameFromField`);

/** Mostly a target's words too. But a file or a person may have put any text there, such as a format of their own. */
export const typeKeys = setOf('type childType mode subtype synonym physicalType format kind level snippet $schema');

/** What the application keeps in models, and no target's configuration has to mention. */
export const applicationWords = setOf(`
  reference definitions choice conditional conditionalItem multiple multipleDocument multipleArray joinSubquery
  bucket entity field view annotation rectangle absolute relative backgroundColor color rgba
  diagramView modelDefinition stage shape sides`);

/** What a person wrote, also where it looks like an id or like one of the target's words. */
export const writtenKeys = setOf('name code modelName collectionName title description comments sampleName');

/** Data, in whatever form. */
export const valueKeys = setOf('sample default const examples enum');

/**
 * Marks are worked out anew, lineage is all names and paths, functions that make data wouldn't run any more, and what a
 * server said of its documents isn't what the copy would.
 */
export const droppedKeys = setOf(`
  error validationErrors sources fakerFunction idToNameHashTable modelSourceMeta directory validatorOnServer`);

export const referenceWords = setOf(`
  model external vodaravo collection definitions defs properties patternproperties items file http https json`);

export const sqlWords = setOf(`
  select distinct from where join inner left right full outer cross on as and or not null is in like between case when
  then else end group order by having union all with limit asc desc true false`);
