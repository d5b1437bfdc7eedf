import type { Rectangle, Size } from '../../../model/layout.ts';
import type { TextRuler } from '../../../diagrams/scene/textRuler.ts';
import type { Highlights } from '../../../diagrams/scene/highlights.ts';
import type { Theme } from './theme.tsx';
import type { View } from '../../../diagrams/view.ts';

export type Pen = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

/** What one picture is made with. */
export interface Picture {
  readonly pen: Pen;
  readonly view: View;
  /** In pixels of the page. */
  readonly size: Size;
  /** Pixels of the screen to one pixel of the page. */
  readonly pixelRatio: number;
  readonly theme: Theme;
  readonly ruler: TextRuler;
  readonly highlights: Highlights;
  readonly showsLineNames: boolean;
}

/** From here on canvas units are drawn where the view shows them. */
export const switchToCanvasUnits = ({ pen, view, pixelRatio }: Pick<Picture, 'pen' | 'view' | 'pixelRatio'>): void => {
  const scale = view.zoom * pixelRatio;
  pen.setTransform(scale, 0, 0, scale, -Math.round(view.x * pixelRatio), -Math.round(view.y * pixelRatio));
};

/** From here on, until the pen is restored, nothing outside of the area changes. Whole pixels, or its edge would show. */
export const clipTo = (place: Pick<Picture, 'pen' | 'view' | 'pixelRatio'>, area: Rectangle): void => {
  const { pen, view, pixelRatio } = place;
  const scale = view.zoom * pixelRatio;
  const [left, top] = [Math.floor(area.x * scale), Math.floor(area.y * scale)];
  const [right, bottom] = [Math.ceil((area.x + area.width) * scale), Math.ceil((area.y + area.height) * scale)];
  switchToScreenPixels(place);
  pen.beginPath();
  pen.rect(left - Math.round(view.x * pixelRatio), top - Math.round(view.y * pixelRatio), right - left, bottom - top);
  pen.clip();
};

/** From here on whole pixels of the screen are drawn. */
export const switchToScreenPixels = ({ pen }: Pick<Picture, 'pen'>): void => pen.setTransform(1, 0, 0, 1, 0, 0);
