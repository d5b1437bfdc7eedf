import { memoize } from '../../common/memoize.ts';
import type { Definition, Definitions } from '../../model/field.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { withChanges } from '../../model/objects.ts';
import { getLinkKind, getPathToFile, toLink } from './links.ts';

export interface Move {
  readonly from: string;
  /** The new path. Undefined while there is no file: links are absolute then. */
  readonly to?: string | undefined;
}

/**
 * Creates a function that adapts the links of models to another path of their file, so that external and polyglot
 * definitions still come from the same files. Parts that two states of a model share stay shared.
 */
export const createLinkMover = ({ from, to }: Move): ((model: Model) => Model) => {
  const move = (link: string): string => {
    if (!link || getLinkKind(link) !== 'relative') return link;

    const filePath = getPathToFile({ link }, { currentModelPath: from, defaultModelPath: '' });
    if (to === undefined) return filePath;
    const after = { currentModelPath: to, defaultModelPath: '' };
    return getPathToFile({ link }, after) === filePath ? link : toLink(filePath, 'relative', after).link;
  };
  const moveDefinition = (definition: Definition): Definition => {
    const link = definition.link && move(definition.link);
    return !link || link === definition.link ? definition : { ...definition, link, kind: getLinkKind(link) };
  };
  const moveIn = memoize((block: Definitions) =>
    block.properties ? withChanges(block, { properties: mapList(block.properties, moveDefinition) }) : block,
  );

  return memoize((model: Model) => {
    const { externalDefinitions, vodaravoDefinitions, vodaravoModelPaths: rows } = model;
    return withChanges(model, {
      externalDefinitions: externalDefinitions && moveIn(externalDefinitions),
      vodaravoDefinitions: vodaravoDefinitions && moveIn(vodaravoDefinitions),
      vodaravoModelPaths:
        rows &&
        mapList(rows, (row) =>
          withChanges(row, { vodaravoModelPath: row.vodaravoModelPath && move(row.vodaravoModelPath) }),
        ),
    });
  });
};
