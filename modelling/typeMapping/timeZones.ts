import type { TreeItem } from '../../model/field.ts';
import { getProperty } from '../../model/objects.ts';

/** The names that databases have for the type of a moment with a time zone. Polyglot models have a mark for that. */
export const typesWithTimeZone = [
  'datetimeoffset',
  'timestamptz',
  'timestamp_tz',
  'timestamp with time zone',
  'timestamp_ltz',
  'timestamp with local time zone',
];

export const hasTypeWithTimeZone = (field: TreeItem): boolean =>
  ['synonym', 'mode', 'childType', 'type'].some((keyword) => names.has(getProperty(field, keyword)));

const names: ReadonlySet<unknown> = new Set(typesWithTimeZone);
