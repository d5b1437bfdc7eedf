import type { Id } from '../../model/ids.ts';
import type { ErdLayout } from '../../model/layout.ts';
import { emptyLayout } from '../../model/layout.ts';

/** The layout of a model for another one, in which its objects have other ids. Objects without a new id get no box. */
export const replaceLayoutIds = (layout: ErdLayout, findId: (id: Id) => Id | undefined): ErdLayout => {
  const withNewIds = <Box extends { readonly id: Id }>(boxes: readonly Box[]): readonly Box[] =>
    boxes.flatMap((box) => {
      const id = findId(box.id);
      return id === undefined ? [] : { ...box, id };
    });

  return {
    ...emptyLayout,
    erd: withNewIds(layout.erd),
    buckets: withNewIds(layout.buckets),
    decorativeSymbols: withNewIds(layout.decorativeSymbols),
    diagramViews: (layout.diagramViews ?? []).map(({ id, entities, buckets = [], displayOptions }) => ({
      id,
      entities: withNewIds(entities),
      buckets: withNewIds(buckets),
      ...(displayOptions && { displayOptions }),
    })),
  };
};
