/**
 * The properties of a model's items that this code itself names. What their values are like is up to the target and to
 * whoever wrote the file, so whoever reads one checks it. All others belong to a target or a plugin alone, and are read
 * by `getProperty(item, keyword)`.
 */

/** What a field may say beside its name and type: most of it becomes part of a column, or of a schema. */
export interface ColumnProperties {
  readonly _dependencies?: unknown;
  readonly _fallbackType?: unknown;
  readonly _hasNoSize?: unknown;
  readonly additionalItems?: unknown;
  readonly autoIncrement?: unknown;
  readonly autoincrement?: unknown;
  readonly collation?: unknown;
  readonly compMod?: unknown;
  readonly compositeSortKey?: unknown;
  readonly const?: unknown;
  readonly contains?: unknown;
  readonly content?: unknown;
  readonly contentEncoding?: unknown;
  readonly customProperties?: Readonly<Record<string, unknown>>;
  readonly defaultConstraintName?: unknown;
  readonly dependentSchemas?: unknown;
  readonly discoveryRelationshipsMeta?: unknown;
  readonly distKey?: unknown;
  readonly divisibleBy?: unknown;
  readonly documentKind?: unknown;
  readonly encoding?: unknown;
  readonly encrypt?: unknown;
  readonly encryption?: unknown;
  readonly enum?: unknown;
  readonly examples?: unknown;
  readonly exclusiveMaximum?: unknown;
  readonly exclusiveMinimum?: unknown;
  readonly expression?: unknown;
  readonly fakerFunction?: unknown;
  readonly foreignFieldPath?: unknown;
  readonly format?: unknown;
  readonly fractSecPrecision?: unknown;
  readonly hasMaxLength?: unknown;
  readonly hasTimeZone?: unknown;
  readonly identity?: unknown;
  readonly isCaseSensitive?: unknown;
  readonly isLookupRef?: unknown;
  readonly isUnread?: unknown;
  readonly joinedCollectionRefIdPath?: unknown;
  readonly key?: unknown;
  readonly keySubtype?: unknown;
  readonly keyType?: unknown;
  readonly length?: unknown;
  readonly localFieldPath?: unknown;
  readonly maskedWithFunction?: unknown;
  readonly maximum?: unknown;
  readonly maxItems?: unknown;
  readonly maxLength?: unknown;
  readonly maxProperties?: unknown;
  readonly minContains?: unknown;
  readonly minimum?: unknown;
  readonly minItems?: unknown;
  readonly minLength?: unknown;
  readonly minProperties?: unknown;
  readonly multipleOf?: unknown;
  readonly multipleParentType?: unknown;
  readonly normalizationSourceFieldId?: unknown;
  readonly now?: unknown;
  readonly nullAllowed?: unknown;
  readonly partitionKey?: unknown;
  readonly pattern?: unknown;
  readonly persisted?: unknown;
  readonly pipeline?: unknown;
  readonly precision?: unknown;
  readonly preventDragging?: unknown;
  readonly primaryKeyOptions?: unknown;
  readonly primaryKeyStructure?: unknown;
  readonly propertyNames?: unknown;
  readonly refDescription?: unknown;
  readonly refusal?: unknown;
  readonly foreign?: unknown;
  readonly sample?: unknown;
  readonly scale?: unknown;
  readonly sortKey?: unknown;
  readonly sourceName?: unknown;
  readonly sparse?: unknown;
  readonly stage?: unknown;
  readonly structureType?: unknown;
  readonly subType?: unknown;
  readonly synonym?: unknown;
  readonly timePrecision?: unknown;
  readonly ttl?: unknown;
  readonly unique?: unknown;
  readonly uniqueItems?: unknown;
  readonly uniqueKeyOptions?: unknown;
  readonly value?: unknown;
  readonly xml_schema_collection?: unknown;
  readonly XMLconstraint?: unknown;
}

/** What a table, a collection or a bucket's document kind may say beside its fields. */
export interface TableProperties {
  readonly append_only?: unknown;
  readonly autoRefresh?: unknown;
  readonly BACKUP?: unknown;
  readonly capacityMode?: unknown;
  readonly capped?: unknown;
  readonly chkConstr?: unknown;
  readonly clusteringKey?: unknown;
  readonly compMod?: unknown;
  readonly compositePartitionKey?: unknown;
  readonly configString?: unknown;
  readonly copyGrants?: unknown;
  readonly customProperties?: Readonly<Record<string, unknown>>;
  readonly dataConsistencyCheck?: unknown;
  readonly distribution?: unknown;
  readonly DISTSTYLE?: unknown;
  readonly durability?: unknown;
  readonly encryptionKeyId?: unknown;
  readonly encryptionType?: unknown;
  readonly forAppend?: unknown;
  readonly historyTable?: unknown;
  readonly hybrid?: unknown;
  readonly ifNotExist?: unknown;
  readonly indexing?: unknown;
  readonly Indxs?: unknown;
  readonly isNonPersistentTopic?: unknown;
  readonly ledger?: unknown;
  readonly ledger_view?: unknown;
  readonly materialized?: unknown;
  readonly max?: unknown;
  readonly memory_optimized?: unknown;
  readonly orReplace?: unknown;
  readonly periodForSystemTime?: unknown;
  readonly pulsarTopicName?: unknown;
  readonly relationName?: unknown;
  readonly secure?: unknown;
  readonly sharding?: unknown;
  readonly size?: unknown;
  readonly sortStyle?: unknown;
  readonly storageEngineName?: unknown;
  readonly streamEnabled?: unknown;
  readonly streamViewType?: unknown;
  readonly systemVersioning?: unknown;
  readonly tableClass?: unknown;
  readonly tableOptions?: unknown;
  readonly temporal?: unknown;
  readonly temporary?: unknown;
  readonly timeseries?: unknown;
  readonly timeseriesOptions?: unknown;
  readonly timeToLive?: unknown;
  readonly uniqueKey?: unknown;
  readonly validationAction?: unknown;
  readonly validationLevel?: unknown;
  readonly withNoSchema?: unknown;
}

/** What a view may say beside its fields. */
export interface ViewProperties {
  readonly collibraMetadata?: unknown;
  readonly duality?: unknown;
  readonly hasCollation?: unknown;
  readonly partitioned?: unknown;
  readonly partitionedTables?: unknown;
  readonly selectStatement?: unknown;
  readonly viewAttrbute?: unknown;
  readonly vodaravoOnly?: unknown;
  readonly withCheckOption?: unknown;
}

/** What a schema, a database or a bucket may say. */
export interface ContainerProperties {
  readonly backgroundColor?: unknown;
  readonly databaseName?: unknown;
  readonly enableSharding?: unknown;
  readonly fontStyle?: unknown;
  readonly groupingCriteriaTags?: unknown;
  readonly indexes?: unknown;
  readonly keyName?: unknown;
}

/** What a person may say of a model as a whole. */
export interface ModelProperties {
  readonly author?: unknown;
  readonly databaseName?: unknown;
  readonly version?: unknown;
}

/** Why a relationship is no foreign key in a dialect of scripts. */
export interface KeyFault {
  readonly reason: string;
  /** Set if its old version still is one, without these actions. So that stays until the new one is finished. */
  readonly lostActions?: readonly string[];
}

/** What a foreign key may say, and how its line is drawn. */
export interface RelationshipProperties {
  readonly lineSize?: unknown;
  readonly refusedActions?: unknown;
  /** In a delta: its faults, by the dialects of scripts. */
  readonly keyFaults?: Readonly<Record<string, KeyFault>>;
  /** In an update script: its fault in that dialect. */
  readonly keyFault?: KeyFault;
  /** In a delta: whether the database may still have such a foreign key, of a relationship that is half-finished now. */
  readonly mayStand?: unknown;
}

/** What a row may say that is an index, a key or a constraint. */
export interface IndexProperties {
  readonly hashed?: unknown;
  readonly includeSortKey?: unknown;
  readonly isActivated?: unknown;
  readonly key?: unknown;
  readonly keyId?: unknown;
  readonly lsi?: unknown;
  readonly name?: unknown;
  readonly partitionKey?: unknown;
  readonly projectionType?: unknown;
  readonly whereClause?: unknown;
  readonly wildcard?: unknown;
  readonly wildcardOnAllFields?: unknown;
}
