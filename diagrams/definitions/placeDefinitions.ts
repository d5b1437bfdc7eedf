import { indexById } from '../../model/indexById.ts';
import type { ErdBox } from '../../model/layout.ts';
import { placeNewObjects } from '../arrange/placeNewObjects.ts';
import type { DiagramSource } from '../scene/diagramContent.ts';
import { restoreDefinitionsLayout, showDefinitionsAsEntities, toLayout, withReferencesAsLinks } from './asEntities.ts';

export const hasUnplacedDefinitions = (source: DiagramSource): boolean => {
  const { model, layout } = showDefinitionsAsEntities(source);
  return model.collections?.some(({ id }) => !indexById(layout.erd).has(id)) ?? false;
};

/** Adds boxes for definitions without one. The new boxes are arranged together and placed beside the others. */
export const placeDefinitions = async (source: DiagramSource): Promise<readonly ErdBox[]> => {
  const { model, layout, target, options } = showDefinitionsAsEntities(source);
  // The model's other notes belong to other diagrams.
  const decorativeSymbols =
    model.decorativeSymbols?.filter(({ id }) => indexById(layout.decorativeSymbols).has(id)) ?? [];
  const erd = layout.erd.filter(({ id }) => indexById(model.collections).has(id));
  const document = { model: { ...withReferencesAsLinks(model), decorativeSymbols }, layout: { ...layout, erd } };

  return (await placeNewObjects({ document, target, options })).layout.erd.slice(erd.length);
};

/** Completes the boxes for pictures of the diagram, since it may not have been opened after definitions were added. */
export const withDefinitionsPlaced = async (source: DiagramSource): Promise<DiagramSource> => {
  const { layout } = source;
  const shown = toLayout(layout);
  const erd = [...shown.erd, ...(await placeDefinitions(source))];
  return {
    ...source,
    layout: restoreDefinitionsLayout(layout, { ...shown, erd }, layout.erdDefinitions?.rootPath ?? []),
  };
};
