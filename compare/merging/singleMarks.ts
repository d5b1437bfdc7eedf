import { memoize } from '../../common/memoize.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import { getProperty, omit } from '../../model/objects.ts';
import type { ComparedRow, Decisions } from '../visual/comparison.ts';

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
