import { useEffectEvent, useLayoutEffect, useState } from 'react';
import { createBreather, inSlices } from '../../../common/breathe.ts';
import { findSizesInSlices } from '../../../diagrams/scene/findSizes.ts';
import { fontRuler } from '../../../diagrams/scene/fonts.ts';
import { createSceneInSlices, emptyScene, type DiagramContent, type Scene } from '../../../diagrams/scene/scene.ts';

interface Drawn {
  /** Nothing until the first scene is there. */
  readonly content: DiagramContent | undefined;
  readonly drawnAhead: Scene | undefined;
}

/** Nobody notices how long so many boxes and lines take. */
const mostAtOnce = 500;

/**
 * What a diagram can show without halting the window. Edits are shown at once. Where hundreds of things are new, after an
 * import above all, the scene is made in slices first, and until then the diagram stays as it was.
 */
export const useDrawnAhead = (content: DiagramContent): Drawn & { readonly isDrawing: boolean } => {
  const [drawn, setDrawn] = useState<Drawn>({ content: undefined, drawnAhead: undefined });
  const isDrawing = content !== drawn.content && countNew(content, drawn.content) > mostAtOnce;

  const draw = useEffectEvent(async (signal: AbortSignal) => {
    const breathe = createBreather(signal);
    const before = drawn.drawnAhead ?? emptyScene;
    try {
      const scene = await inSlices(createSceneInSlices(content), breathe);
      // The diagram will ask which boxes need another size now. With long boxes, that takes longer than the scene.
      await inSlices(findSizesInSlices({ scene, before, boxesToFit: undefined, ruler: fontRuler }), breathe);
      setDrawn({ content, drawnAhead: scene });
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

/** Boxes and lines that only look or run differently are no news: whoever drags them wants to see them stay. */
const countNew = ({ model, boxes, reader }: DiagramContent, before: DiagramContent | undefined): number => {
  if (!before || reader.getFieldReader(anyItem) !== before.reader.getFieldReader(anyItem)) {
    return boxes.length + (model.relationships?.length ?? 0);
  }
  return (
    countOthers(model.collections, before.model.collections) +
    Math.max(0, boxes.length - before.boxes.length) +
    Math.max(0, (model.relationships?.length ?? 0) - (before.model.relationships?.length ?? 0))
  );
};

const anyItem = { id: '' };

const countOthers = <Item,>(items: readonly Item[] = [], before: readonly Item[] = []): number => {
  // An edit leaves nearly all at their places.
  const moved = items === before ? [] : items.filter((item, place) => item !== before[place]);
  if (moved.length <= mostAtOnce) return moved.length;
  const known = new Set(before);
  return moved.filter((item) => !known.has(item)).length;
};
