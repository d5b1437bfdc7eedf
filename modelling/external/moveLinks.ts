import { memoize } from '../../common/memoize.ts';
import type { Definition, Definitions } from '../../model/field.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { withChanges } from '../../model/objects.ts';
import { getLinkKind, getPathToFile, toLink } from './links.ts';

export interface Move {
  readonly from: string;
  /** Left out while there is no file: its links name whole paths. */
  readonly to?: string | undefined;
}

/**
 * Gives models as a file elsewhere has to have them: their external and polyglot definitions come from the same files.
 * What two states of a model share, they share afterwards too.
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
