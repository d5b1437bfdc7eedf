import type { DiagramContent } from '../../../diagrams/scene/scene.ts';
import type { SceneAnnotation, SceneBox, SceneContainer, SceneItem } from '../../../diagrams/scene/sceneItems.ts';
import { getRowArea, getRowTop, getScrollRange, rowHeight, rowsTop } from '../../../diagrams/scene/boxGeometry.ts';
import { createGrid, type Change, type Grid } from '../../../diagrams/scene/grid.ts';
import { createScene, emptyScene, type Scene } from '../../../diagrams/scene/scene.ts';
import type { Id } from '../../../model/ids.ts';
import { findInLists, indexById } from '../../../model/indexById.ts';
import type { Rectangle } from '../../../model/layout.ts';

/** A scene that was made in slices, and the grid that finds its items. */
export interface DrawnAhead {
  readonly scene: Scene;
  readonly grid: Grid;
}

/** Where everything in a diagram of entities stands, and how far its boxes are scrolled. */
export interface ErdScene {
  readonly getGrid: () => Grid;
  readonly get: () => Scene;
  /** From back to front. */
  readonly getItems: () => readonly SceneItem[];
  /**
   * Takes over from the previous scene, or from one that was drawn ahead, what is still the same.
   *
   * @returns where the diagram no longer looks as before
   */
  readonly update: (content: DiagramContent, drawnAhead?: DrawnAhead) => Change;
  readonly findBox: (id: Id) => SceneBox | undefined;
  readonly findItem: (id: Id) => SceneBox | SceneContainer | SceneAnnotation | undefined;
  readonly getArea: (itemId: Id, row?: number) => Rectangle | undefined;
  /** Is seen after the next update. */
  readonly scrollBox: (boxId: Id, scroll: number) => void;
}

export const createErdScene = (): ErdScene => {
  let grid = createGrid();
  let scene = emptyScene;
  let items: readonly SceneItem[] = [];
  let scrolls: ReadonlyMap<Id, number> = new Map();

  const findItem: ErdScene['findItem'] = (id) =>
    findInLists<SceneBox | SceneContainer | SceneAnnotation>([scene.boxes, scene.containers, scene.annotations], id);

  return {
    getGrid: () => grid,
    get: () => scene,
    getItems: () => items,
    update: (content, drawnAhead) => {
      scene = createScene(content, { scrolls, before: drawnAhead?.scene ?? scene });
      items = listItems(scene);
      if (!drawnAhead) return grid.update(items);
      grid = drawnAhead.grid;
      grid.update(items);
      return 'everything';
    },
    findBox: (id) => indexById(scene.boxes).get(id),
    findItem,
    getArea: (itemId, row) => {
      const item = findItem(itemId);
      return item?.kind === 'box' && row !== undefined ? getRowArea(item, row) : item;
    },
    scrollBox: (boxId, scroll) => {
      scrolls = new Map(scrolls).set(boxId, scroll);
    },
  };
};

/** The items of a scene, from back to front. */
export const listItems = ({ containers, lines, boxes, annotations }: Scene): readonly SceneItem[] => [
  ...containers,
  ...lines,
  ...boxes,
  ...annotations,
];

/** How far a box has to be scrolled so that a row is in sight; its present place if it is already. */
export const getScrollToRow = (box: SceneBox, row: number): number => {
  if (getScrollRange(box) === 0) return box.scroll;
  const top = getRowTop(box.list, row);
  const room = box.height - rowsTop - 1;
  return Math.min(top, Math.max(box.scroll, top + rowHeight - room));
};
