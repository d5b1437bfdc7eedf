import type { Rectangle } from '../../model/layout.ts';
import { getContentHeight, getScrollRange } from '../scene/boxGeometry.ts';
import { scrollBarWidth } from '../scene/hitTest.ts';
import type { SceneAnnotation, SceneBox } from '../scene/sceneItems.ts';
import type { Picture } from './pen.ts';

/** Paints what a box or a note holds. Where that is higher than its area, it is cut, and a bar says so. */
export const paintScrolled = (
  picture: Picture,
  item: SceneBox | SceneAnnotation,
  area: Rectangle,
  paint: () => void,
): void => {
  const range = getScrollRange(item);
  if (range === 0) {
    paint();
    return;
  }
  const { pen, theme } = picture;
  const { x, y, width, height } = area;
  pen.save();
  pen.beginPath();
  pen.rect(x, y, width, height);
  pen.clip();
  paint();
  pen.restore();

  const length = Math.min(height, Math.max(24, (height * height) / getContentHeight(item)));
  const start = (item.scroll / range) * (height - length);
  pen.fillStyle = theme.strongLine;
  pen.beginPath();
  pen.roundRect(x + width - scrollBarWidth + 2, y + start + 1, 4, length - 2, 2);
  pen.fill();
};
