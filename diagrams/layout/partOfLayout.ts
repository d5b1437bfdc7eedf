/*
 * Filters every list of boxes in a layout by the ids of the objects that are kept. The id lists
 * become reusable filters first, which are then applied to the main diagram, the graph view, the
 * definitions and the diagram views. Whatever isn't such a list is copied as it is, and the given
 * layout isn't changed.
 */
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import type { ErdLayout, GraphViewLayout } from '../../model/layout.ts';

interface PartRequest {
  /** The model as it goes along: with the diagram views that still make sense there. */
  readonly model: Pick<Model, 'definitions' | 'diagramViews'>;
  /** Entities, views and graph connections. */
  readonly entitiesIds: readonly Id[];
  /**
   * Applies to the main diagram, the graph views and the diagram views alike.
   */
  readonly bucketsIds: readonly Id[];
  readonly decorativeSymbolsIds: readonly Id[];
  readonly dbLevel: ErdLayout;
}

/** The layout of a part of the model, for whoever takes some of its objects elsewhere. */
export const getDbLevel = ({
  model,
  entitiesIds,
  bucketsIds,
  decorativeSymbolsIds,
  dbLevel,
}: PartRequest): ErdLayout => {
  const [entities, buckets, symbols] = [entitiesIds, bucketsIds, decorativeSymbolsIds].map(keepIds) as [
    Keep,
    Keep,
    Keep,
  ];
  // The spread comes first, so that other members of the given object survive and only the three
  // lists are replaced.
  const getPositions = <Lists extends Pick<GraphViewLayout, 'erd' | 'buckets' | 'decorativeSymbols'>>(
    lists: Lists,
  ): Lists => ({
    ...lists,
    erd: entities(lists.erd),
    buckets: buckets(lists.buckets),
    decorativeSymbols: symbols(lists.decorativeSymbols),
  });
  // These sections are optional. One that is absent stays absent in the result, rather than
  // becoming an empty list.
  const { graphView, erdDefinitions, diagramViews } = dbLevel;
  // Only decides which views of the layout stay. A view that the model has but the layout lacks
  // isn't added.
  const views = indexById(model.diagramViews);
  // Definitions are recognised by the ids in the model, since the request has no list for them.
  // Symbol ids are included because the section's `entities`, a list of bare ids, passes through
  // this filter too.
  const definitions = keepIds([...(model.definitions?.properties?.map(({ id }) => id) ?? []), ...decorativeSymbolsIds]);

  return {
    ...getPositions(dbLevel),
    ...(graphView && { graphView: getPositions(graphView) }),
    ...(erdDefinitions && {
      erdDefinitions: {
        ...erdDefinitions,
        entities: erdDefinitions.entities.filter((id) => definitions([{ id }]).length > 0),
        erd: definitions(erdDefinitions.erd),
        decorativeSymbols: symbols(erdDefinitions.decorativeSymbols),
      },
    }),
    ...(diagramViews && {
      diagramViews: diagramViews
        .filter(({ id }) => views.has(id))
        .map((view) => ({
          ...view,
          entities: keepIds([...entitiesIds, ...decorativeSymbolsIds])(view.entities),
          ...(view.buckets && { buckets: buckets(view.buckets) }),
          ...(view.graphView && { graphView: getPositions(view.graphView) }),
        })),
    }),
  };
};

type Keep = <Item extends { readonly id: Id }>(list: readonly Item[]) => readonly Item[];

/**
 * The result keeps the order of the filtered list, not that of the ids. Without ids it is empty.
 */
const keepIds = (ids: readonly Id[]): Keep => {
  const kept = new Set(ids);
  return (list) => list.filter(({ id }) => kept.has(id));
};
