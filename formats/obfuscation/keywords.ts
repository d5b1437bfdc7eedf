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
  bucket entity field view annotation rectangle absolute relative backgroundColor color rgba schemaOfType lostNames
  diagramView modelDefinition stage shape sides`);

/** Keys whose values were written by people, even if they look like ids or words of the target. */
export const writtenKeys = setOf('name code modelName collectionName title description comments sampleName');

/** Keys whose values are data, in any form. */
export const valueKeys = setOf('sample default const examples enum');

/**
 * Keys that are removed: marks are computed again, lineage consists of names and paths, functions that generate data
 * wouldn't work any more, a server's statistics don't fit the copy, and what sources have said could be guessed.
 */
export const droppedKeys = setOf(`
  error validationErrors sources fakerFunction idToNameHashTable modelSourceMeta directory validatorOnServer
  sourceDigests lastReading importedWorkbooks formerIds nameInTexts restingDifferences restingRelationships missingFields
  addressOfFile namespaceOfType apiSources`);

export const referenceWords = setOf(`
  model external vodaravo collection definitions defs properties patternproperties items file http https json`);

/** Words that statements consist of, besides those that databases refuse as names, their functions and their types. */
export const sqlWords = setOf(`
  after always apply asc at before begin both by call catalog collate committed connect current cycle day declare
  deferred delete desc do each elseif elsif end epoch escape except exec execute exist exists fetch filter first
  following for generated getancestor getlevel hour identity if ignore immutable insert instead intersect interval
  isdescendantof last lateral leave limit locked loop matched materialized merge minute modify month new next no
  nocycle nodes nolock nothing nulls of offset old only ordinality others out outer over overlaps partition preceding
  prior quarter query range recursive references replace respect return returning returns row rows schemabinding
  second separator set share siblings skip stable start strict ties top type unbounded unpivot update value values
  varying volatile week when while window within without work year zone`);

export const unitsOfTime = 'year|quarter|month|week|day|hour|minute|second|millisecond|microsecond';

/** The words in texts that functions of SQL only take as they are: units, and formats of dates and numbers. */
export const wordsInTexts =
  `(?:${unitsOfTime})s?|y{2,4}|m{2,4}|d{1,4}|hh(?:12|24)?|mi|ss|ms|us|fm|th|tz|dy|mon|am|pm|` +
  'epoch|dow|doy|isodow|now|today|true|false|utc|infinity';

/** Operators of pipelines whose records name fields. */
export const operatorsOnFields = setOf(`
  $match $project $addFields $set $group $facet $sort $and $or $nor $elemMatch $mergeObjects $replaceWith $push $addToSet`);

/** What other operators are told by its name. */
export const optionsOfOperators = setOf(`
  from localField foreignField as let pipeline startWith connectFromField connectToField maxDepth depthField
  restrictSearchWithMatch groupBy boundaries default output buckets granularity path includeArrayIndex
  preserveNullAndEmptyArrays newRoot into on db coll whenMatched whenNotMatched near distanceField spherical query key
  maxDistance minDistance distanceMultiplier includeLocs input cond limit in initialValue if then else branches case vars
  date dateString format timezone onNull onError to unit binSize startOfWeek startDate endDate amount regex options find
  replacement chars partitionBy partitionByFields sortBy window documents range step bounds field method value size year
  month day hour minute second millisecond isoWeekYear isoWeek isoDayOfWeek n p`);

/** Options that have options themselves. */
export const recordsOfOptions = setOf('into window branches range pipeline in cond if then else case');
