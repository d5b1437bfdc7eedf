import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Size } from '../../model/layout.ts';
import { calculateAnnotationSize, calculateSize } from './boxGeometry.ts';
import type { Scene } from './scene.ts';
import type { SceneAnnotation, SceneBox } from './sceneItems.ts';
import type { TextRuler } from './textRuler.ts';

interface SizesRequest {
  readonly scene: Scene;
  /** What was shown just before. */
  readonly before: Scene;
  readonly boxesToFit: readonly Id[] | undefined;
  /** Whoever keeps its width needs another height. */
  readonly keepsWidth?: (id: Id) => boolean;
  readonly ruler: TextRuler;
}

/** Sizes in which boxes show all of their content: of those that are to be fitted, and of those with a new text. */
export const findSizes = ({
  scene,
  before,
  boxesToFit,
  keepsWidth,
  ruler,
}: SizesRequest): readonly (Size & { readonly id: Id })[] => {
  const wanted = new Set(boxesToFit);
  const pickWanted = <Item extends SceneBox | SceneAnnotation>(
    items: readonly Item[],
    itemsBefore: readonly Item[],
  ): readonly Item[] =>
    items.filter((item, place) => {
      // Most items are the same, at the same place: only for the others it pays to look.
      if (wanted.has(item.id)) return true;
      return item !== itemsBefore[place] && isRewritten(indexById(itemsBefore).get(item.id), item);
    });

  return [
    ...pickWanted(scene.boxes, before.boxes).map((box) => ({ id: box.id, ...calculateSize(box, ruler) })),
    ...pickWanted(scene.annotations, before.annotations)
      .filter(({ symbol }) => symbol.type !== 'rectangle')
      .map(({ id, text, width }) => ({
        id,
        ...calculateAnnotationSize(text, ruler, keepsWidth?.(id) ? width : undefined),
      })),
  ];
};

/** The text is another one, in the same box. When such an edit is undone, the box is another one, too. */
const isRewritten = (before: SceneBox | SceneAnnotation | undefined, now: SceneBox | SceneAnnotation): boolean =>
  before !== undefined &&
  before !== now &&
  getText(before) !== getText(now) &&
  before.width === now.width &&
  before.height === now.height;

/** Rows say themselves when they need another size. */
const getText = (item: SceneBox | SceneAnnotation): string =>
  item.kind === 'annotation' ? item.text : item.list.rows.length === 0 ? (item.description ?? '') : '';
