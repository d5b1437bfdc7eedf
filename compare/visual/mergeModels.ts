/*
 * Walks the rows of a comparison and builds one document from them. The decisions tell which
 * one-sided objects stay and which side gives a property its value. In the model, what no row
 * covers comes from the right side, and a repair for the target comes last.
 */
import type { Sliced } from '../../common/breathe.ts';
import { repairDocument } from '../../formats/modelFile/repairs/repairDocument.ts';
import type { Document } from '../../model/document.ts';
import type { TreeItem } from '../../model/field.ts';
import type { ErdLayout } from '../../model/layout.ts';
import type { ComparedRow, Comparison, Decisions } from './comparison.ts';
import { getDifferenceResolution, getPropertyResolution } from './decisions.ts';

/** The model that the decisions make of both. It can be saved and opened as it is. */
export function* mergeModels({ target, left, right, root }: Comparison, decisions: Decisions): Sliced<Document> {
  const lists: Record<string, readonly TreeItem[]> = {
    buckets: mergeList(
      decisions,
      (root.children ?? []).filter(({ category }) => category === 'bucket'),
    ),
  };
  for (const { heading, children = [] } of root.children ?? []) {
    if (heading) lists[heading] = mergeList(decisions, children);
    yield;
  }
  // The order counts: chosen values of the root override the right model, and merged lists
  // override both.
  const model = { ...right.model, ...mergeValues(decisions, root), ...lists };
  return repairDocument({ model, layout: joinLayouts(left.layout, right.layout) }, target);
}

const mergeList = (decisions: Decisions, rows: readonly ComparedRow[]): readonly TreeItem[] =>
  rows.flatMap((row) => {
    const { item, left, right, children, movedTo } = row;
    // A row with movedTo gives nothing, and one that a single side has needs a truthy resolution
    // to stay.
    if (movedTo !== undefined || ((!left || !right) && !getDifferenceResolution(decisions, row))) return [];

    const merged = { ...item, ...mergeValues(decisions, row) };
    // Rows below replace the properties of the item, even if none of them stays and the list is
    // empty.
    return [children ? { ...merged, properties: mergeList(decisions, children) } : merged] as readonly TreeItem[];
  });

const mergeValues = (decisions: Decisions, row: ComparedRow): Readonly<Record<string, unknown>> =>
  Object.fromEntries(
    row.properties.map(({ key, keyword, oldValue, currentValue }) => [
      keyword,
      getPropertyResolution(decisions, row, key) === 'left' ? oldValue : currentValue,
    ]),
  );

const joinLayouts = (left: ErdLayout, right: ErdLayout): ErdLayout => {
  // Left a, b and right b, c give a, b, c, with b as the left has it.
  const known = new Set(left.erd.map(({ id }) => id));
  return { ...left, erd: [...left.erd, ...right.erd.filter(({ id }) => !known.has(id))] };
};
