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
};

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

/** The options that matter for the data of a table or for where it is stored, with their words in SQL. */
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
});
