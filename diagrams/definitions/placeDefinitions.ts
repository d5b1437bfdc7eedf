import { indexById } from '../../model/indexById.ts';
import type { ErdBox } from '../../model/layout.ts';
import { placeNewObjects } from '../arrange/placeNewObjects.ts';
import type { DiagramSource } from '../scene/diagramContent.ts';
import { restoreDefinitionsLayout, showDefinitionsAsEntities, toLayout, withReferencesAsLinks } from './asEntities.ts';

export const hasUnplacedDefinitions = (source: DiagramSource): boolean => {
  const { model, layout } = showDefinitionsAsEntities(source);
  return model.collections?.some(({ id }) => !indexById(layout.erd).has(id)) ?? false;
};

/** Boxes for the definitions that have none, arranged among themselves and beside the rest. */
export const placeDefinitions = async (source: DiagramSource): Promise<readonly ErdBox[]> => {
  const { model, layout, target, options } = showDefinitionsAsEntities(source);
  // The other notes of the model stand on other diagrams.
  const decorativeSymbols =
    model.decorativeSymbols?.filter(({ id }) => indexById(layout.decorativeSymbols).has(id)) ?? [];
  const erd = layout.erd.filter(({ id }) => indexById(model.collections).has(id));
  const document = { model: { ...withReferencesAsLinks(model), decorativeSymbols }, layout: { ...layout, erd } };

  return (await placeNewObjects({ document, target, options })).layout.erd.slice(erd.length);
};

/** For a picture of the diagram, which nobody may have opened since the definitions came. */
export const withDefinitionsPlaced = async (source: DiagramSource): Promise<DiagramSource> => {
  const { layout } = source;
  const shown = toLayout(layout);
  const erd = [...shown.erd, ...(await placeDefinitions(source))];
  return {
    ...source,
    layout: restoreDefinitionsLayout(layout, { ...shown, erd }, layout.erdDefinitions?.rootPath ?? []),
  };
};
