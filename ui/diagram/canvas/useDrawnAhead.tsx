import { useEffectEvent, useLayoutEffect, useState } from 'react';
import { type Breathe, createBreather, inSlices, mapBreathing, type Sliced } from '../../../common/breathe.ts';
import type { DiagramActions } from '../../../diagrams/actions.ts';
import { isSameRectangle } from '../../../diagrams/geometry/rectangles.ts';
import { createMeasure, findSizesInSlices } from '../../../diagrams/scene/findSizes.ts';
import { fontRuler } from '../../../diagrams/scene/fonts.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { ErdBox } from '../../../model/layout.ts';
import { createGrid } from '../../../diagrams/scene/grid.ts';
import {
  createSceneInSlices,
  emptyScene,
  rehearseEdits,
  type DiagramContent,
  type Scene,
} from '../../../diagrams/scene/scene.ts';
import { listItems, type DrawnAhead } from './erdScene.ts';

interface Drawn {
  /** Nothing until the first scene is there. */
  readonly content: DiagramContent | undefined;
  readonly drawnAhead: DrawnAhead | undefined;
  /** Boxes that have been given the size of their content since. */
  readonly fitted?: readonly Id[] | undefined;
}

/** So many boxes and lines are drawn without a delay that anybody notices. */
const mostAtOnce = 500;

/** A box that shows definitions has hundreds of rows to make and to measure. */
const mostUnfoldedAtOnce = 100;

interface Shown {
  readonly content: DiagramContent;
  /** Boxes whose size should follow their content. */
  readonly boxesToFit?: readonly Id[];
  readonly actions: Pick<DiagramActions, 'onFitBoxes'>;
}

/**
 * What a diagram can show without halting the window. Edits are shown at once. Where hundreds of things are new, after an
 * import above all, the scene is made in slices first, and until then the diagram stays as it was.
 */
export const useDrawnAhead = ({ content, boxesToFit, actions }: Shown): Drawn & { readonly isDrawing: boolean } => {
  const [drawn, setDrawn] = useState<Drawn>({ content: undefined, drawnAhead: undefined });
  const isDrawing =
    content !== drawn.content &&
    ((boxesToFit?.length ?? 0) > mostUnfoldedAtOnce ||
      (isReadAnew(content, drawn.content) && content.boxes.length > mostUnfoldedAtOnce) ||
      countNew(content, drawn.content) > mostAtOnce);

  const isCurrent = useEffectEvent((measured: DiagramContent) => measured === content);
  const draw = useEffectEvent(async (signal: AbortSignal) => {
    const breathe = createBreather(signal);
    const before = drawn.drawnAhead?.scene ?? emptyScene;
    try {
      const sizes = drawn.fitted === boxesToFit ? [] : await measureBoxes(content, boxesToFit, breathe);
      if (sizes.length > 0) {
        // Drawn before they have their sizes, all boxes and lines would be drawn twice. After an edit, they may need others.
        const isFitted = isCurrent(content);
        if (isFitted) actions.onFitBoxes(sizes);
        setDrawn({ ...drawn, ...(isFitted && { fitted: boxesToFit }) });
        return;
      }
      const scene = await inSlices(createSceneInSlices(content), breathe);
      // The diagram will ask which boxes need another size now. With long boxes, that takes longer than the scene.
      await inSlices(findSizesInSlices({ scene, before, boxesToFit: undefined, ruler: fontRuler }), breathe);
      const grid = createGrid();
      await inSlices(grid.updateInSlices(listItems(scene)), breathe);
      setDrawn({ content, drawnAhead: { scene, grid } });
      rehearseOnce(scene, content);
    } catch (error) {
      if (!signal.aborted) throw error;
    }
  });
  useLayoutEffect(() => {
    if (!isDrawing) return undefined;
    const leaving = new AbortController();
    void draw(leaving.signal);

    return () => leaving.abort();
    // Edits in the meantime don't begin it anew: what they change is added in the end.
  }, [isDrawing, drawn]);

  if (isDrawing || content === drawn.content) return { ...drawn, isDrawing };
  const next = { ...drawn, content };
  setDrawn(next);
  return { ...next, isDrawing };
};

let isRehearsed = false;

const rehearseOnce = (scene: Scene, content: DiagramContent): void => {
  if (!isRehearsed) workWhenIdle(rehearseEdits(scene, content));
  isRehearsed = true;
};

const workWhenIdle = (work: Sliced<void>): void => {
  requestIdleCallback((deadline) => {
    while (deadline.timeRemaining() > 0) if (work.next().done) return;
    workWhenIdle(work);
  });
};

const measureBoxes = async (content: DiagramContent, ids: readonly Id[] | undefined, breathe: Breathe) => {
  const measure = createMeasure(content);
  const measured = await mapBreathing(ids, (id) => ({ id, size: measure(id) }), breathe);
  return measured.flatMap(({ id, size }) => (size ? [{ id, ...size }] : []));
};

/** Whether all boxes need new rows, since a definition has changed or names are shown in another way. */
const isReadAnew = ({ reader }: DiagramContent, before: DiagramContent | undefined): boolean =>
  reader.getFieldReader(anyItem) !== before?.reader.getFieldReader(anyItem);

const countNew = (content: DiagramContent, before: DiagramContent | undefined): number => {
  const { model, boxes } = content;
  if (!before || isReadAnew(content, before)) return boxes.length + (model.relationships?.length ?? 0);
  return (
    countOthers(model.collections, before.model.collections) +
    countPlaced(boxes, before.boxes) +
    Math.max(0, (model.relationships?.length ?? 0) - (before.model.relationships?.length ?? 0))
  );
};

/** Boxes that have moved together don't count: a person who has dragged them wants to see them stay. */
const countPlaced = (boxes: readonly ErdBox[], before: readonly ErdBox[]): number => {
  if (boxes === before) return 0;
  const known = indexById(before);
  const placed = boxes.filter((box, place) => box !== before[place] && !isSameRectangle(box, known.get(box.id)));
  if (placed.length <= mostAtOnce) return placed.length;
  const ways = new Set(
    placed.map(({ id, x, y, width, height }) => {
      const former = known.get(id);
      return former ? `${x - former.x} ${y - former.y} ${width - former.width} ${height - former.height}` : id;
    }),
  );
  return ways.size === 1 ? 0 : placed.length;
};

const anyItem = { id: '' };

const countOthers = <Item,>(items: readonly Item[] = [], before: readonly Item[] = []): number => {
  // An edit leaves nearly all at their places.
  const moved = items === before ? [] : items.filter((item, place) => item !== before[place]);
  if (moved.length <= mostAtOnce) return moved.length;
  const known = new Set(before);
  return moved.filter((item) => !known.has(item)).length;
};
