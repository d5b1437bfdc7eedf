import { checkFeature } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { isPolyglotTarget } from '../polyglot/links.ts';
import { isReference } from '../navigation.ts';
import type { TreeItem } from '../../model/field.ts';

/**
 * Whether defaults are those of columns: `now()` is computed, and a text stands in quotes if it is empty or would be taken
 * for an expression.
 */
export const hasDefaultsOfColumns = (target: TargetConfigs): boolean =>
  isPolyglotTarget(target) || checkFeature(target, 'enableForwardEngineering.ddl');

/**
 * The default of a field as a plain value. An empty text is one, but where it would be in quotes, or could override what a
 * definition says, it means that there is no default.
 */
export const getPlainDefault = (target: TargetConfigs, field: TreeItem): unknown => {
  const { default: value } = field;
  if (!hasDefaultsOfColumns(target)) return value === '' && isReference(field) ? undefined : value;
  return value === '' ? undefined : withoutQuotes(value);
};

/** The text `it's` for SQL's `'it''s'`. */
export const withoutQuotes = (value: unknown): unknown => {
  const [, text] = (typeof value === 'string' && /^N?'((?:[^']|'')*)'$/s.exec(value)) || [];
  return text === undefined ? value : text.replaceAll("''", "'");
};

/** The truth that a person, a script or a database has written. Undefined for anything else. */
export const readTruth = (value: unknown): boolean | undefined => truthValues.get(String(value).toLowerCase());

const truthValues: ReadonlyMap<string, boolean> = new Map(
  Object.entries({ true: true, t: true, 1: true, "b'1'": true, false: false, f: false, 0: false, "b'0'": false }),
);

/** Whether a default is the present moment, in any dialect of SQL. */
export const isPresentMoment = (value: unknown): boolean => typeof value === 'string' && now.test(value);

const now =
  /^((now|getdate|getutcdate|sysdatetime)\(\)|(current[_ ](date|time|timestamp)|localtimestamp|sysdate|systimestamp)(\(\d*\))?)$/i;
