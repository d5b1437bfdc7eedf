import type { PropertyDifference } from './comparison.ts';

/** The keys of what differs in the end: the properties of rows and blocks, in place of those. */
export const listEnds = ({ key, parts }: PropertyDifference): readonly string[] =>
  parts?.length ? parts.flatMap(listEnds) : [key];
