import type { Id } from '../../model/ids.ts';
import type { ErdLayout } from '../../model/layout.ts';
import { emptyLayout } from '../../model/layout.ts';

/** The diagrams of one model as those of another, in which its objects have these ids. The others have no box. */
export const takeBoxes = (layout: ErdLayout, findId: (id: Id) => Id | undefined): ErdLayout => {
  const take = <Box extends { readonly id: Id }>(boxes: readonly Box[]): readonly Box[] =>
    boxes.flatMap((box) => {
      const id = findId(box.id);
      return id === undefined ? [] : { ...box, id };
    });

  return {
    ...emptyLayout,
    erd: take(layout.erd),
    buckets: take(layout.buckets),
    decorativeSymbols: take(layout.decorativeSymbols),
    diagramViews: (layout.diagramViews ?? []).map(({ id, entities, buckets = [], displayOptions }) => ({
      id,
      entities: take(entities),
      buckets: take(buckets),
      ...(displayOptions && { displayOptions }),
    })),
  };
};
