import type { Sliced } from '../../../common/breathe.ts';
import { paintGround } from '../../../diagrams/paint/paintScene.ts';
import { createCanvasPen } from './canvasPen.tsx';
import { getSheet, type ShownPainting } from './layer.tsx';

const levelsOfDetail = [0.1, 0.25, 0.3, 0.45, 0.6, 1];

/**
 * The first picture at each level of detail takes longest. So each is made once, small, where nobody sees it, and box
 * by box: one may have thousands of rows.
 */
export function* warmUp<Item>(shown: ShownPainting<Item>, signal: AbortSignal): Sliced<void> {
  const pen = createCanvasPen(document.createElement('canvas'));
  const { items: all } = shown;
  const items = all.length > 100 ? [...all.slice(0, 50), ...all.slice(-50)] : all;
  for (const zoom of levelsOfDetail) {
    const sheet = getSheet(pen, { ...shown, view: { x: 0, y: 0, zoom } });
    paintGround(sheet);
    for (const item of items) {
      if (signal.aborted) return;
      shown.paint(sheet, [item]);
      yield;
    }
  }
}
