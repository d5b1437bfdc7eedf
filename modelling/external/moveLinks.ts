import type { Definition } from '../../model/field.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { withChanges } from '../../model/objects.ts';
import { getLinkKind, getPathToFile, toLink } from './links.ts';

/** The model as a file elsewhere has to have it: its external definitions come from the same files as before. */
export const moveRelativeLinks = (
  model: Model,
  { from, to }: { readonly from: string; readonly to: string },
): Model => {
  const { externalDefinitions: block } = model;
  const move = (definition: Definition): Definition => {
    if (!definition.link || getLinkKind(definition.link) !== 'relative') return definition;

    const filePath = getPathToFile(definition, { currentModelPath: from, defaultModelPath: '' });
    const after = { currentModelPath: to, defaultModelPath: '' };
    return getPathToFile(definition, after) === filePath
      ? definition
      : { ...definition, ...toLink(filePath, 'relative', after) };
  };

  return block?.properties
    ? withChanges(model, { externalDefinitions: withChanges(block, { properties: mapList(block.properties, move) }) })
    : model;
};
