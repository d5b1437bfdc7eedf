import type { Sliced } from '../../common/breathe.ts';
import { withoutItems } from '../../formats/deletion/withoutItems.ts';
import type { IdPath } from '../../model/ids.ts';
import { mapList } from '../../model/lists.ts';
import { withChanges } from '../../model/objects.ts';
import { compareModelObjects } from '../visual/compareModels.ts';
import type { ComparedRow, Comparison } from '../visual/comparison.ts';
import { keepProperties, listKeys } from './keepProperties.ts';

/**
 * What one side has made of the common version, without what only follows from its deletions: the key, the check and the
 * relationship of a column go or change with it. Where the other side deletes the whole table, nobody has to be asked
 * about that.
 */
export function* withoutFollowingLosses(comparison: Comparison): Sliced<Comparison> {
  const { target, left, right, root } = comparison;
  // The copy of another file's definition goes with its last use, and not the other way round.
  const isCopy = ([, blockId = '']: IdPath): boolean => blockId === left.model.externalDefinitions?.id;
  const paths = comparison.differences.flatMap(({ types, elsewhere, heldBy, goesWith, key, path }) =>
    types.includes('deleted') &&
    elsewhere === undefined &&
    !heldBy &&
    !goesWith &&
    key === path.join('/') &&
    !isCopy(path)
      ? [path]
      : [],
  );
  if (paths.length === 0) return comparison;

  const reduced = { ...left, model: withoutItems({ target, model: left.model }, paths) };
  yield;
  const { differences } = yield* compareModelObjects({ target, left: reduced, right });
  const own = new Map(differences.map((row) => [row.key, row]));
  const visit = (row: ComparedRow): ComparedRow => {
    const { types, children } = row;
    const ownKeys = new Set(own.get(row.key)?.properties.flatMap(listKeys));
    const reduced = types.includes('modified') ? keepProperties(row, (key) => ownKeys.has(key)) : row;
    return children ? withChanges(reduced, { children: mapList(children, visit) }) : reduced;
  };
  return { ...comparison, root: visit(root) };
}
