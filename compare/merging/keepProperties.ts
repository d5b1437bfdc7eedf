import type { ComparedRow, PropertyDifference } from '../visual/comparison.ts';

/** The row with only some of its differences. Without any, it isn't modified. */
export const keepProperties = (row: ComparedRow, isKept: KeyTest): ComparedRow =>
  withProperties(
    row,
    row.properties.flatMap((difference) => keepParts(difference, isKept)),
  );

type KeyTest = (key: string) => boolean;

export const withProperties = (row: ComparedRow, properties: readonly PropertyDifference[]): ComparedRow =>
  properties.length === row.properties.length && properties.every((each, place) => each === row.properties[place])
    ? row
    : { ...row, properties, types: row.types.filter((type) => type !== 'modified' || properties.length > 0) };

/** The difference without those of its parts that aren't chosen. Nothing when none is left. */
const keepParts = (difference: PropertyDifference, isKept: KeyTest): readonly PropertyDifference[] => {
  const { key, parts } = difference;
  if (!isKept(key)) return [];
  const kept = parts?.flatMap((part) => keepParts(part, isKept));
  return kept && kept.length < (parts?.length ?? 0) ? [{ ...difference, parts: kept }] : [difference];
};

/** The keys of a difference and its parts, as `isKept` is asked about them. */
export const listKeys = ({ key, parts }: PropertyDifference): readonly string[] => [
  key,
  ...(parts ?? []).flatMap(listKeys),
];
