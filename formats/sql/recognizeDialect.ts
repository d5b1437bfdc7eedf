import { dialectRecords } from './dialects.ts';
import { findSigns } from './signs.ts';

/**
 * The key of the dialect that has the most signs in a script.
 * @param assumed is returned unless another dialect has this many signs more
 */
export const recognizeDialect = (script: string, assumed: string, lead = 1): string => {
  const counts = countSigns(script);
  const [best = assumed, count = 0] = [...counts].reduce((most, each) => (each[1] > most[1] ? each : most), ['', 0]);
  return count >= (counts.get(assumed) ?? 0) + lead ? best : assumed;
};

/** The number of signs in a script for each dialect that has any. */
export const countSigns = (script: string): ReadonlyMap<string, number> => {
  const found = findSigns(script);
  const counts = Object.entries(dialectRecords).map(
    ([key, { signs }]) => [key, signs.filter((sign) => found.has(sign)).length] as const,
  );
  return new Map(counts.filter(([, count]) => count > 0));
};
