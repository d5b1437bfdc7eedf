import type { Id } from '../../model/ids.ts';
import type { SceneLine } from './sceneItems.ts';

/** Counts the lines between each box and others. People find their way by the boxes that have the most. */
export const countLines = (lines: readonly Pick<SceneLine, 'start' | 'end'>[]): ReadonlyMap<Id, number> => {
  const counts = new Map<Id, number>();
  for (const { start, end } of lines) {
    if (start.id === end.id) continue;
    for (const { id } of [start, end]) counts.set(id, (counts.get(id) ?? 0) + 1);
  }
  return counts;
};
