/*
 * Members that the model lacks leave the views first, and only then are the layouts fitted to what
 * remains, so no box is fetched for a removed member. Layouts are built from the views, so one
 * whose view is gone disappears. Changes are detected by identity: a part of the document is
 * replaced only if a list or layout in it is a different object.
 */
import type { DiagramView } from '../../../model/diagramView.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById, type ItemIndex } from '../../../model/indexById.ts';
import { mapList, without } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { withChanges } from '../../../model/objects.ts';
import { withGraphConnections } from '../../../modelling/relationships/viewConnections.ts';
import type { DiagramViewLayout, ErdLayout } from '../../../model/layout.ts';
import type { Document } from '../../../model/document.ts';

/**
 * Makes diagram views agree with their layouts, which need a box for each member, and removes members that aren't in
 * the model.
 */
export const repairDiagramViews = ({ model, layout }: Document): Document => {
  const { diagramViews = [] } = model;
  if (diagramViews.length === 0 && !layout.diagramViews?.length) return { model, layout };

  const views = mapList(diagramViews, createMemberCheck(model));
  const known = indexById(layout.diagramViews);
  const layouts = views.map((view) => {
    // A view without a layout starts with no boxes, and gets them all from the model's diagram.
    const present = known.get(view.id) ?? { id: view.id, entities: [] };
    return repairViewLayout(view, present, layout);
  });
  // With layouts for A and B but only a view A, 1 differs from 2, so the list is replaced even if
  // A's layout is unchanged.
  const isSound = layouts.length === known.size && layouts.every((each) => known.get(each.id) === each);

  return {
    model: views === diagramViews ? model : { ...model, diagramViews: views },
    layout: isSound ? layout : { ...layout, diagramViews: layouts },
  };
};

const createMemberCheck = (model: Model) => {
  const { collections, views, relationships, decorativeSymbols, buckets } = model;
  // A view's entities may hold ids from any of these four lists. Containers are checked separately
  // below.
  const shown = [collections, views, relationships, decorativeSymbols].map(indexAny);
  const isGone = (id: Id): boolean => !shown.some((items) => items.has(id));

  return (view: DiagramView): DiagramView =>
    withChanges(view, {
      ...(view.entities && { entities: withGraphConnections(model, without(view.entities, isGone)) }),
      ...(view.buckets && { buckets: without(view.buckets, (id) => !indexAny(buckets).has(id)) }),
    });
};

const indexAny = (list: readonly { readonly id: Id }[] | undefined): ItemIndex<unknown> => indexById(list);

const repairViewLayout = (
  { entities = [], buckets = [] }: DiagramView,
  view: DiagramViewLayout,
  layout: ErdLayout,
): DiagramViewLayout => {
  const boxes = [...layout.erd, ...layout.decorativeSymbols];
  // Without container boxes or members, the key stays absent, so that a sound layout doesn't count
  // as changed.
  return withChanges(view, {
    entities: fitBoxes(view.entities, entities, boxes),
    ...((view.buckets || buckets.length > 0) && { buckets: fitBoxes(view.buckets ?? [], buckets, layout.buckets) }),
  });
};

/** The boxes of these members. Missing ones are copied from the model's diagram. */
const fitBoxes = <Box extends { readonly id: Id }>(
  present: readonly Box[],
  members: readonly Id[],
  others: readonly Box[],
): readonly Box[] => {
  const wanted = new Set(members);
  const kept = without(present, ({ id }) => !wanted.has(id));
  const known = indexById(kept);
  if (members.every((id) => known.has(id))) return kept;

  // With members a, b and c, present boxes a and x, and only b among the others, the result is a
  // and b: x is dropped, and c stays without a box.
  return [...kept, ...others.filter(({ id }) => wanted.has(id) && !known.has(id))];
};
