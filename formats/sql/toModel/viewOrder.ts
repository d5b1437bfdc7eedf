import type { ParsedView } from '../parsedDdl.ts';
import { NamedObjects } from '../commands/namedObjects.ts';
import type { Conversion } from './conversion.ts';
import { getMeanings, type Queries } from './selectColumns.ts';

/** Sorts views so that each comes after those that it reads. Most exports write them by the alphabet. */
export const orderViews = (
  conversion: Conversion,
  views: readonly ParsedView[],
  { getSources }: Queries,
): readonly ParsedView[] => {
  const byName = new NamedObjects<ParsedView>();
  for (const view of views) byName.add(view, view);
  const getBases = ({ asSelect, schemaName }: ParsedView): readonly ParsedView[] =>
    getSources(asSelect).flatMap((item) =>
      getMeanings(conversion, item, schemaName).flatMap((name) => byName.find(name) ?? []),
    );

  const begun = new Set<ParsedView>();
  const ordered = new Set<ParsedView>();
  // Without recursion, since a chain of views may exhaust the stack.
  const waiting = views.toReversed();
  for (let view = waiting.pop(); view; view = waiting.pop()) {
    if (begun.has(view)) ordered.add(view);
    else waiting.push(view, ...getBases(view).filter((base) => base !== view && !begun.has(base)));
    begun.add(view);
  }
  return [...ordered];
};
