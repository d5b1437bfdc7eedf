import type { Picture } from '../../../diagrams/paint/pen.ts';
import type { Change } from '../../../diagrams/scene/grid.ts';
import {
  getHighlights,
  isSameHighlights,
  noSelection,
  type DiagramSelection,
} from '../../../diagrams/scene/highlights.ts';
import { createLineNames, type LineNames } from '../../../diagrams/scene/lineNames.ts';
import { emptyScene, type Scene } from '../../../diagrams/scene/scene.ts';

type Look = Pick<Picture, 'highlights' | 'lineNames'>;

/** What is painted beside the scene itself: what is selected, and the names of lines. */
export interface ErdLook {
  readonly get: () => Look;
  /** @returns where the diagram looks different by it */
  readonly update: (
    scene: Scene,
    shown: { readonly selection: DiagramSelection; readonly showsLineNames: boolean },
  ) => Change;
}

export const createErdLook = (): ErdLook => {
  let look: Look = { highlights: getHighlights(emptyScene, noSelection), lineNames: undefined };
  let named: { readonly lines: Scene['lines']; readonly names: LineNames } | undefined;

  /** Whenever a box has moved, there is a new list of lines. */
  const getLineNames = (scene: Scene): LineNames => {
    if (named?.lines !== scene.lines) named = { lines: scene.lines, names: createLineNames(scene, named?.names) };
    return named.names;
  };

  return {
    get: () => look,
    update: (scene, { selection, showsLineNames }) => {
      const before = look;
      const highlights = getHighlights(scene, selection);
      const lineNames = showsLineNames ? getLineNames(scene) : undefined;
      look = { highlights, lineNames };
      const isSameLook =
        Boolean(before.lineNames) === showsLineNames && isSameHighlights(before.highlights, highlights);
      if (!isSameLook) return 'everything';
      return lineNames && lineNames !== before.lineNames ? lineNames.changed : 'nothing';
    },
  };
};
