import type { PropertyDifference } from './comparison.ts';

/** What differs in the end: the properties of rows and blocks, in place of those. */
export const listEndDifferences = (difference: PropertyDifference): readonly PropertyDifference[] =>
  difference.parts?.length ? difference.parts.flatMap(listEndDifferences) : [difference];

/** The keys of these. */
export const listEnds = (difference: PropertyDifference): readonly string[] =>
  listEndDifferences(difference).map(({ key }) => key);
