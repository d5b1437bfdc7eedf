import { isBlank } from '../../../model/objects.ts';
import type { DdlProperties } from '../parsedDdl.ts';
import type { Conversion } from './conversion.ts';

/** Counts the options of a column, a table or a foreign key that are missing in `fitted`. */
export const countLostOptions = (conversion: Conversion, said: DdlProperties, fitted: DdlProperties): void => {
  for (const [words, keywords] of options) {
    const isSaid = keywords.some((keyword) => isTelling(keyword, said[keyword]));
    if (!isSaid || keywords.some((keyword) => keyword in fitted)) continue;
    // One record may contain both an identity and an expression.
    if ('generatedDefaultValue' in fitted && words === 'IDENTITY') continue;
    countLostOption(conversion, words);
  }
  for (const [keyword, value] of Object.entries(said)) {
    const isNote = toldElsewhere.has(keyword) || /^(?:is|has)[A-Z]|Name$/.test(keyword);
    const isKnown = ofOptions.has(keyword) || keyword in fitted || isNote;
    if (!isKnown && isTelling(keyword, value)) countLostOption(conversion, spell(keyword));
  }
};

/** "TARGET LAG" for `targetLag`. */
const spell = (keyword: string): string => keyword.replaceAll(/(?<=[a-z])(?=[A-Z])|_/g, ' ').toUpperCase();

export const countLostOption = ({ lostOptions }: Conversion, words: string): void =>
  void lostOptions.set(words, (lostOptions.get(words) ?? 0) + 1);

const isTelling = (keyword: string, value: unknown): boolean =>
  ({
    signed: value === false,
    DATA_COMPRESSION: !isBlank(value) && value !== 'NONE',
    encoding: !isBlank(value) && !/^auto$/i.test(String(value)),
    // A column's own mark is also in the list of its table.
    distKey: Array.isArray(value) && value.length > 0,
    sortKey: Array.isArray(value) && value.length > 0,
    DISTSTYLE: value === 'ALL' || value === 'EVEN',
    constrEnforcement: value === 'NOT ENFORCED',
    // Dumps write the limits of their database, which are texts if they are too long for numbers.
    minValue: typeof value === 'number' && value !== 1,
    maxValue: typeof value === 'number',
    cycle: value === true || value === 'cycle',
  })[keyword] ??
  (value !== false && !isBlank(value));

/** Options with other words in SQL than their keywords have, and those with several keywords. */
const options: readonly (readonly [string, readonly string[]])[] = Object.entries({
  IDENTITY: ['identity', 'autoincrement'],
  DEFAULT: ['default'],
  'WITH DEFAULT': ['hasDefaultOfType'],
  'WITH TIME ZONE': ['hasTimeZone'],
  'ON DELETE': ['relationshipOnDelete'],
  'ON UPDATE': ['onUpdate', 'relationshipOnUpdate'],
  UNSIGNED: ['signed'],
  ROWVERSION: ['isRowVersion'],
  'NOT ENFORCED': ['constrEnforcement'],
  'CHARACTER SET': ['characterSet'],
  COLLATE: ['collation', 'collationRule', 'collate'],
  'MASKED WITH': ['maskedWithFunction'],
  'ENCRYPTED WITH': ['encryptedWith'],
  'MASKING POLICY': ['maskingPolicy'],
  'ROW ACCESS POLICY': ['rowAccessPolicy'],
  'PARTITION BY': ['partitioning', 'compositePartitionKey', 'partitioningKey', 'partitionScheme'],
  'ON another filegroup': ['filegroup'],
  DATA_COMPRESSION: ['DATA_COMPRESSION'],
  HISTORY_RETENTION_PERIOD: ['historyRetention'],
  TRANSIENT: ['transient'],
  SECURE: ['secure'],
  SCHEMABINDING: ['viewAttrbute'],
  ENCRYPTION: ['ENCRYPTION'],
  VIEW_METADATA: ['VIEW_METADATA'],
  'CLUSTER BY': ['clusteringKey', 'compositeClusteringKey'],
  'SYSTEM VERSIONING': ['systemVersioning'],
  EXCLUDE: ['hasExclusions'],
  ENGINE: ['ENGINE'],
  LOCATION: ['location'],
  DISTRIBUTION: ['distribution'],
  ENCODE: ['encoding'],
  DISTSTYLE: ['DISTSTYLE'],
  DISTKEY: ['distKey'],
  SORTKEY: ['sortKey'],
  'CLUSTERED COLUMNSTORE INDEX': ['isColumnstore'],
  ROWGUIDCOL: ['rowguidcol'],
  'prefix length of a key': ['prefixLength'],
  'WITHOUT OVERLAPS': ['withoutOverlaps'],
  'COMMENT ON CONSTRAINT': ['keyDescription'],
  'MINVALUE of a sequence': ['minValue'],
  'MAXVALUE of a sequence': ['maxValue'],
  'CYCLE of a sequence': ['cycle'],
  'CACHE of a sequence': ['cacheValue'],
  'ESCAPED BY': ['fieldsescapedBy'],
  'STORED AS': ['storedAsTable', 'rowFormat'],
  'SKEWED BY': ['skewedby'],
  'CLUSTERED BY': ['numBuckets', 'sortedByKey'],
  TAG: ['tableTags', 'viewTags', 'tags'],
  'PARTITION OF': ['partitionOf'],
});

const ofOptions: ReadonlySet<string> = new Set(options.flatMap(([, keywords]) => keywords));

/**
 * What the reader only notes for itself, what another warning names, details of an option that is named, and what a
 * database would do by itself or do again.
 */
const toldElsewhere: ReadonlySet<string> = new Set(
  `id formerNames ofQuery targetType vodaravoOnly comments description schemaName schema synonym quorvelanTypeData underlying underlyingType itemType dimension keyType properties
  precision scale length national lengthSemantics timezone withTimeZone timePrecision fractSecPrecision defaultOption
  primaryKey uniqueKey constrExpression expression persisted format maxLength ifNotExist ifNotExists
  dataFormat uppercase enum triggers checkConstraints generatedDefaultValue asSelect selectStatement withDataOption
  partitionOfParentTableData partitionBounds
  refreshMode targetLagAmount targetLagTimeSpan targetLagDownstream initialize warehouse
  externalVolume catalog baseLocation serDeLibrary skewedOn skewStoredAsDir
  fieldsTerminatedBy collectionItemsTerminatedBy mapKeysTerminatedBy linesTerminatedBy nullDefinedAs
  numberToCache compoundSortKey AUTO_INCREMENT identityIncrement sequenceName cache ownedByNone notNullConstraintName
  algorithm definer SQL_SECURITY locale copyGrants recursive orReplace or_replace
  serDeProperties temporaryType textTableOptions
  on_commit storage SET_MULTISET FALLBACK MAP`.split(/\s+/),
);
