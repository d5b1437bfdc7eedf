/*
 * Drops the pipeline from the changed properties of a view row when the right side's pipeline is
 * what `updateView` makes of the former one. The walk goes down from the root through the rows
 * that can hold views, and hands back rows without such a change as they are.
 */
import { isEqual } from '../../common/records.ts';
import { hasPipelines, updateView } from '../../formats/mongoDb/pipeline/updateView.ts';
import { parseStages } from '../../formats/mongoDb/pipeline/shape.ts';
import { mapList } from '../../model/lists.ts';
import type { View } from '../../model/view.ts';
import type { ComparedRow, Comparison } from '../visual/comparison.ts';

/**
 * A view's pipeline names fields. Where it only follows what was done to those, nobody has changed the pipeline: two
 * people may each rename a field that a view shows.
 */
export const withoutFollowedPipelines = (comparison: Comparison): Comparison => {
  const { target, right, root } = comparison;
  if (!hasPipelines(target) || !right.model.views?.length) return comparison;

  // Puts the former pipeline into the view as it is now and lets it follow the right model; the
  // results are compared as parsed stages, not as stored.
  const isFollowed = ({ left: before, right: now }: ComparedRow): boolean => {
    const view = { ...now, pipeline: before?.['pipeline'] } as View;
    const { pipeline } = updateView({ target, model: right.model, view });
    return isEqual(parseStages(pipeline), parseStages((now as View).pipeline));
  };
  const visit = (row: ComparedRow): ComparedRow => {
    if (row.category !== 'view') {
      const { category, children } = row;
      return children && holdsViews.has(category) ? { ...row, children: mapList(children, visit) } : row;
    }
    const properties = row.properties.filter(({ key }) => key !== 'pipeline');
    if (properties.length === row.properties.length || !isFollowed(row)) return row;
    // If the name was changed too, the row stays modified; with the pipeline as its sole change it
    // loses that type.
    return { ...row, properties, types: row.types.filter((type) => type !== 'modified' || properties.length > 0) };
  };
  return { ...comparison, root: visit(root) };
};

const holdsViews: ReadonlySet<ComparedRow['category']> = new Set(['model', 'bucket', 'heading']);
