import type { Definition, Definitions } from '../../model/field.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { withChanges } from '../../model/objects.ts';
import { getLinkKind, getPathToFile, toLink } from './links.ts';

/** The model as a file elsewhere has to have it: its external and polyglot definitions come from the same files. */
export const moveRelativeLinks = (
  model: Model,
  { from, to }: { readonly from: string; readonly to: string },
): Model => {
  const move = (link: string): string => {
    if (!link || getLinkKind(link) !== 'relative') return link;

    const filePath = getPathToFile({ link }, { currentModelPath: from, defaultModelPath: '' });
    const after = { currentModelPath: to, defaultModelPath: '' };
    return getPathToFile({ link }, after) === filePath ? link : toLink(filePath, 'relative', after).link;
  };
  const moveDefinition = (definition: Definition): Definition => {
    const link = definition.link && move(definition.link);
    return !link || link === definition.link ? definition : { ...definition, link, kind: getLinkKind(link) };
  };
  const moveIn = (block: Definitions | undefined) =>
    block?.properties ? withChanges(block, { properties: mapList(block.properties, moveDefinition) }) : block;
  const { externalDefinitions, vodaravoDefinitions, vodaravoModelPaths: rows } = model;

  return withChanges(model, {
    externalDefinitions: moveIn(externalDefinitions),
    vodaravoDefinitions: moveIn(vodaravoDefinitions),
    vodaravoModelPaths:
      rows &&
      mapList(rows, (row) =>
        withChanges(row, { vodaravoModelPath: row.vodaravoModelPath && move(row.vodaravoModelPath) }),
      ),
  });
};
