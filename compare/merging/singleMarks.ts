import { memoize } from '../../common/memoize.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import { getProperty, omit } from '../../model/objects.ts';
import type { ComparedRow, Comparison, Decisions } from '../visual/comparison.ts';
import { decideFor, getPropertyResolution } from '../visual/decisions.ts';
import { hasChanged } from './sideChanges.ts';

/** The marks that only one field of an entity can have, such as that of the sort key. */
export const listSingleMarks = memoize((target: TargetConfigs): readonly string[] =>
  getConfigStructureByItemAndCategory({ target, item: {}, category: 'collection' }).flatMap(
    ({ template, fieldKeyword = '' }) => (template === 'topLevelProperties' ? [fieldKeyword] : []),
  ),
);

/**
 * Each side may have given such a mark to another field. Of the merged ones, that has it which a person has decided about,
 * and until then the first.
 */
export const withSingleMarks = (
  target: TargetConfigs,
  fields: readonly Field[],
  { left, right, children = [] }: ComparedRow,
  decisions: Decisions,
): readonly Field[] =>
  listSingleMarks(target).reduce((merged, keyword) => {
    const marked = merged.filter((field) => getProperty(field, keyword));
    const isOfSide = (side: TreeItem | undefined): boolean =>
      marked.every(({ id }) => getProperty(indexById(side?.properties).get(id), keyword));
    if (marked.length < 2 || isOfSide(left) || isOfSide(right)) return merged;
    const isOpen = ({ id }: Field): boolean => {
      const { resolution, met = [] } = decisions.get(children.find(({ item }) => item.id === id)?.key ?? '') ?? {};
      return resolution === undefined && met.includes(keyword);
    };
    const chosen = marked.find((field) => !isOpen(field)) ?? marked[0];
    return mapList(merged, (field) =>
      field !== chosen && marked.includes(field) ? (omit(field, [keyword]) as Field) : field,
    );
  }, fields);

/** Such a mark is one value of the entity: who decides about it in one of these fields does so in all of them. */
export const decideSingleMarks = (
  { target, differences }: Comparison,
  given: Decisions,
  rows: readonly ComparedRow[],
): Decisions => {
  let decisions = given;
  for (const keyword of listSingleMarks(target)) {
    const isDecided = (row: ComparedRow): boolean =>
      hasChanged(row, keyword) && !given.get(row.key)?.met?.includes(keyword);
    const sides = new Map(
      rows.filter(isDecided).map((row) => {
        const side = getPropertyResolution(given, row, keyword) === 'left' ? 'left' : 'right';
        return [getHolder(row), side] as const;
      }),
    );
    if (sides.size === 0) continue;
    const marked = differences.filter((each) => hasChanged(each, keyword));
    for (const side of ['left', 'right'] as const) {
      const ofSide = marked.filter((each) => sides.get(getHolder(each)) === side);
      decisions = decideFor(decisions, ofSide, side, () => [keyword]);
    }
  }
  return decisions;
};

const getHolder = ({ path }: ComparedRow): string => path.slice(0, -1).join('/');
