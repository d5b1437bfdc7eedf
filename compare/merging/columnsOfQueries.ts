import { editColumns } from '../../formats/sql/views/editColumns.ts';
import { hasQuery } from '../../formats/sql/views/updateQueriesAfterEdit.ts';
import type { Field } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { View } from '../../model/view.ts';
import { isThere } from '../../modelling/navigation.ts';
import type { ComparedRow, Comparison } from '../visual/comparison.ts';
import { listDifferences } from '../visual/compareModels.ts';
import { gatherMarks } from '../visual/rows.ts';

/**
 * Where both sides have another query for a view, the merged one takes that of one side. Its columns come with it: the
 * other query may not read the table that such a column shows. One that both queries can give is decided by itself.
 */
export const tieColumnsToQueries = (comparison: Comparison): Comparison => {
  const { whole } = comparison;
  const root = visit(comparison, comparison.root);
  if (root === comparison.root) return comparison;

  const wholeRoot = whole && visit(comparison, whole.root);
  return {
    ...comparison,
    root,
    differences: listDifferences(root),
    ...(wholeRoot && { whole: { root: wholeRoot, differences: listDifferences(wholeRoot) } }),
  };
};

const visit = (comparison: Comparison, row: ComparedRow): ComparedRow => {
  if (row.category === 'view') return tieColumns(comparison, row);
  if (!holdsViews.has(row.category) || !row.children) return row;

  const children = mapList(row.children, (child) => visit(comparison, child));
  return children === row.children ? row : { ...row, children, below: gatherMarks(children) };
};

const holdsViews: ReadonlySet<ComparedRow['category']> = new Set(['model', 'bucket', 'heading']);

const tieColumns = ({ left, right, base }: Comparison, view: ComparedRow): ComparedRow => {
  const { children, properties } = view;
  if (!children || !view.left || !view.right || !properties.some(({ key }) => key === 'selectStatement')) return view;

  const models = { left: left.model, right: right.model };
  const canGive = (side: 'left' | 'right', column: Field): boolean => {
    const old = view[side] as View;
    // A view without a query of its own gets one that gives its columns.
    if (!hasQuery(old)) return true;
    const model = models[side];
    // What somebody has deleted under the view is decided there.
    const { refIdPath } = column;
    if (base && refIdPath && isThere(base.model, refIdPath) && !isThere(model, refIdPath)) return true;
    const { obstacle } = editColumns({
      model,
      before: model,
      old,
      view: { ...old, properties: [...(old.properties ?? []), column] },
    });
    return obstacle === undefined;
  };
  const former = indexById(indexById(base?.model.views).get(view.item.id)?.properties);
  const tied = mapList(children, (child): ComparedRow => {
    const { types, elsewhere, movedTo } = child;
    const isOneSided =
      types.length > 0 && !(child.left && child.right) && elsewhere === undefined && movedTo === undefined;
    // The query of the right side is taken at first. It loses what the left side has deleted, whatever that computes.
    const isDeleted = child.right !== undefined && !child.isConflict && former.has(child.item.id);
    if (!isOneSided || isDeleted || canGive(child.left ? 'right' : 'left', child.item as Field)) return child;
    return { ...child, types: [], isConflict: false, goesWith: view };
  });
  return tied === children ? view : { ...view, children: tied, below: gatherMarks(tied) };
};
