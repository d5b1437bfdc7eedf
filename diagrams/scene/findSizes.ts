import { atOnce, mapSliced, type Sliced } from '../../common/breathe.ts';
import type { Id } from '../../model/ids.ts';
import { findInLists, indexById } from '../../model/indexById.ts';
import type { ErdBox, Size } from '../../model/layout.ts';
import { calculateAnnotationSize, calculateSize, getKeyColumn, getMarkColumn } from './boxGeometry.ts';
import { createBoxFiller, getAnnotationText, getFontStyle, type DiagramContent, type Scene } from './scene.ts';
import type { SceneAnnotation, SceneBox } from './sceneItems.ts';
import type { TextRuler } from './textRuler.ts';
import { fontRuler } from './fonts.ts';
import { erdConfig } from '../../config/defaults/diagramConstants.ts';

type BoxSize = Size & { readonly id: Id };

interface SizesRequest {
  readonly scene: Scene;
  /** The previous scene. */
  readonly before: Scene;
  readonly boxesToFit: readonly Id[] | undefined;
  /** Whether a box keeps its width, and only gets a new height. */
  readonly keepsWidth?: (id: Id) => boolean;
  readonly ruler: TextRuler;
}

/**
 * Returns the sizes in which boxes show their whole content: for those that must be adapted, and for those with a
 * changed text.
 */
export const findSizes = (request: SizesRequest): readonly BoxSize[] => atOnce(findSizesInSlices(request));

/** The same in slices, so that the window can respond in between. The result is cached. */
export function* findSizesInSlices({
  scene,
  before,
  boxesToFit,
  keepsWidth,
  ruler,
}: SizesRequest): Sliced<readonly BoxSize[]> {
  const wanted = new Set(boxesToFit);
  function* pickWanted<Item extends SceneBox | SceneAnnotation>(
    items: readonly Item[],
    itemsBefore: readonly Item[],
  ): Sliced<readonly Item[]> {
    const picked: Item[] = [];
    for (const [place, item] of items.entries()) {
      // Most items are the same objects at the same positions, and needn't be compared.
      const isChanged = item !== itemsBefore[place];
      if (wanted.has(item.id) || (isChanged && isRewritten(indexById(itemsBefore).get(item.id), item, ruler))) {
        picked.push(item);
      }
      if (isChanged) yield;
    }
    return picked;
  }
  const boxes = yield* pickWanted(scene.boxes, before.boxes);
  const sizes = yield* mapSliced(boxes, (box) => ({ id: box.id, ...calculateLimitedSize(box, ruler) }));
  const annotations = yield* pickWanted(scene.annotations, before.annotations);

  return [
    ...sizes,
    ...annotations
      .filter(({ symbol }) => symbol.type !== 'rectangle')
      .map(({ id, text, width, fontStyle }) => ({
        id,
        ...calculateAnnotationSize(text, ruler, { width: keepsWidth?.(id) ? width : undefined, fontStyle }),
      })),
  ];
}

/**
 * Creates a function that measures objects, whether they have boxes or not. It returns undefined for objects that the
 * diagram doesn't show, and for rectangles, which have no content.
 * @param limit with 'none', boxes are high enough for all their rows, however many there are
 */
export const createMeasure = (content: DiagramContent, limit?: 'none'): ((id: Id) => Size | undefined) => {
  const fillBox = createBoxFiller(content);
  return (id) => {
    const stored = findInLists<ErdBox>([content.boxes, content.annotations], id);
    const box = fillBox(stored ?? { id, x: 0, y: 0, width: 0, height: 0 });
    if (box) return limit === 'none' ? calculateSize(box, fontRuler) : calculateLimitedSize(box, fontRuler);

    const symbol = indexById(content.model.decorativeSymbols).get(id);
    const isNote = symbol && symbol.type !== 'rectangle';
    const width = hasFixedWidth(content, id) ? stored?.width : undefined;
    const fontStyle = getFontStyle(content.options, id);
    return isNote ? calculateAnnotationSize(getAnnotationText(symbol), fontRuler, { width, fontStyle }) : undefined;
  };
};

export const hasFixedWidth = ({ options, autoWidth = true }: DiagramContent, id: Id): boolean =>
  !(indexById(options).get(id)?.autoWidth ?? autoWidth);

/**
 * Returns the size with a limited height. Boxes with very many rows can be scrolled, unless a person has enlarged them.
 */
const calculateLimitedSize = (box: SceneBox, ruler: TextRuler): Size => {
  const { width, height } = calculateSize(box, ruler);
  return {
    width,
    height: box.height > erdConfig.colMaxAutoHeight ? height : Math.min(height, erdConfig.colMaxAutoHeight),
  };
};

/** Whether the text has changed, but not the size. When such an edit is undone, the size changes as well. */
const isRewritten = (
  before: SceneBox | SceneAnnotation | undefined,
  now: SceneBox | SceneAnnotation,
  ruler: TextRuler,
): boolean =>
  before !== undefined &&
  before !== now &&
  before.width === now.width &&
  before.height === now.height &&
  (getText(before) !== getText(now) || hasOtherMarks(before, now, ruler));

/** Whether only the marks of fields have changed: a new key or index is no edit of the fields. */
const hasOtherMarks = (
  before: SceneBox | SceneAnnotation,
  now: SceneBox | SceneAnnotation,
  ruler: TextRuler,
): boolean => {
  if (before.kind !== 'box' || now.kind !== 'box' || before.item === now.item) return false;
  return [getKeyColumn, getMarkColumn].some((getWidth) => getWidth(before.list, ruler) !== getWidth(now.list, ruler));
};

/** Returns the text of an item. Changes of rows are detected separately. */
const getText = (item: SceneBox | SceneAnnotation): string =>
  item.kind === 'annotation' ? item.text : item.list.rows.length === 0 ? (item.description ?? '') : '';
