import { isRecord } from '../../model/objects.ts';
import { isOff, print } from '../writing/javaScript.ts';
import { toShellValue } from './shellValues.ts';

type Values = Readonly<Record<string, unknown>>;

/** What is stored in an entity about the validator on the server from which it was read. */
export interface ValidatorOnServer {
  /** The server has no validator for this collection. */
  readonly isMissing?: boolean;
  readonly deviations?: readonly Deviation[];
}

/** A place where the validator on the server says otherwise than the model would. */
interface Deviation {
  readonly path: readonly string[];
  /** The digest of what the model said when it was read, which shows later edits. Nothing where it said nothing. */
  readonly written?: string;
  /** The server's value, in Extended JSON. Nothing where the server says nothing. */
  readonly told?: unknown;
}

/** Compares what a model says of a collection with the validator that was read from the server. */
export const compareWithServer = (written: Values, onServer: Values): ValidatorOnServer => {
  if (Object.keys(onServer).length === 0) return { isMissing: true };

  const deviations = isQueryValidator(onServer)
    ? [{ path: [], written: digest(written), told: onServer }]
    : listDeviations(written, onServer, []);
  return { deviations };
};

/**
 * Conditions on fields have become part of the model's schema, and stay or go with it. Other queries are stored beside
 * it.
 */
export const isQueryValidator = (onServer: Values): boolean =>
  Object.keys(onServer).some((key) => !key.startsWith('$') || key === '$and' || key === '$or');

/** The validator with the server's own words wherever nobody has edited the model since it was read. */
export const restoreServerValues = (written: unknown, { deviations = [] }: ValidatorOnServer = {}): unknown => {
  const [whole] = deviations.filter(({ path }) => path.length === 0);
  if (whole) return isOff(written) || digest(written) !== whole.written ? written : toShellValue(whole.told);

  const members = listMembers(written);
  if (!members || deviations.length === 0) return written;
  const changed = new Map(members);
  for (const [key = '', own] of Map.groupBy(deviations, ({ path }) => path[0])) {
    const below = own.map((deviation) => ({ ...deviation, path: deviation.path.slice(1) }));
    const value = restoreServerValues(members.get(key), { deviations: below });
    if (value === undefined) changed.delete(key);
    else changed.set(key, value);
  }
  return changed;
};

const listDeviations = (written: unknown, onServer: unknown, path: readonly string[]): readonly Deviation[] => {
  const isOnServer = onServer !== undefined;
  if (written !== undefined && isOnServer && print(written) === print(toShellValue(onServer))) return [];

  const own = listMembers(written);
  const others = listMembers(toShellValue(onServer)) && listMembers(onServer);
  if (!own || !others)
    return [
      { path, ...(written !== undefined && { written: digest(written) }), ...(isOnServer && { told: onServer }) },
    ];
  return [...new Set([...own.keys(), ...others.keys()])].flatMap((key) =>
    listDeviations(own.get(key), others.get(key), [...path, key]),
  );
};

/** The members of a plain record. Nothing for a list, for code and for what is deactivated. */
const listMembers = (value: unknown): ReadonlyMap<string, unknown> | undefined => {
  if (value instanceof Map) return value;
  if (!isRecord(value) || Object.getOwnPropertySymbols(value).length > 0) return undefined;
  return new Map(Object.entries(value).filter(([, member]) => member !== undefined));
};

/** A short text, since a model may hold thousands. */
const digest = (value: unknown): string | undefined => {
  if (value === undefined) return undefined;

  let low = 0x811c9dc5;
  let high = 0x1b873593;
  for (const letter of print(value)) {
    const code = letter.codePointAt(0) ?? 0;
    low = Math.imul(low ^ code, 0x01000193);
    high = Math.imul(high ^ code, 0x85ebca6b);
  }
  return (low >>> 0).toString(36) + (high >>> 0).toString(36);
};
