import type { Sliced } from '../../common/breathe.ts';
import { withoutItems } from '../../formats/deletion/withoutItems.ts';
import { mapList } from '../../model/lists.ts';
import { compareModelObjects } from '../visual/compareModels.ts';
import type { ComparedRow, Comparison, PropertyDifference } from '../visual/comparison.ts';

/**
 * What one side has made of the common version, without what only follows from its deletions: the key, the check and the
 * relationship of a column go or change with it. Where the other side deletes the whole table, nobody has to be asked
 * about that.
 */
export function* withoutFollowingLosses(comparison: Comparison): Sliced<Comparison> {
  const { target, left, right, root } = comparison;
  const paths = comparison.differences.flatMap(({ types, elsewhere, heldBy, goesWith, key, path }) =>
    types.includes('deleted') && elsewhere === undefined && !heldBy && !goesWith && key === path.join('/')
      ? [path]
      : [],
  );
  if (paths.length === 0) return comparison;

  const reduced = { ...left, model: withoutItems({ target, model: left.model }, paths) };
  yield;
  const { differences } = yield* compareModelObjects({ target, left: reduced, right });
  const own = new Map(differences.map((row) => [row.key, row]));
  const visit = (row: ComparedRow): ComparedRow => {
    const { types, properties, children } = row;
    const isChanged = types.includes('modified');
    const rest = isChanged ? keepOwn(properties, own.get(row.key)?.properties ?? []) : properties;
    const below = children && mapList(children, visit);
    if (rest.length === properties.length && below === children) return row;
    return {
      ...row,
      properties: rest,
      types: types.filter((type) => type !== 'modified' || rest.length > 0),
      ...(below && { children: below }),
    };
  };
  return { ...comparison, root: visit(root) };
}

const keepOwn = (
  all: readonly PropertyDifference[],
  own: readonly PropertyDifference[],
): readonly PropertyDifference[] =>
  mapList(all, (difference) => {
    const rest = own.find(({ key }) => key === difference.key);
    return difference.parts && rest?.parts
      ? { ...difference, parts: keepOwn(difference.parts, rest.parts) }
      : difference;
  }).filter(({ key }) => own.some((each) => each.key === key));
