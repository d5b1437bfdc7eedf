/*
 * Paints a job's drawing tile by tile on one canvas and gives the bytes of a PNG file. Each row of
 * tiles becomes PNG rows, which go from top to bottom into one deflate stream. The file is put
 * together once that stream is closed.
 */
import { createBreather } from '../../common/breathe.ts';
import { toPngRows, writePng } from '../../diagrams/print/png.ts';
import { fontRuler as ruler } from '../../diagrams/scene/fonts.ts';
import type { Rectangle } from '../../model/layout.ts';
import { createCanvasPen, type CanvasPen } from '../diagram/stage/canvasPen.tsx';
import type { DrawPng } from './printDiagram.ts';
import type { PrintJob } from './printJob.ts';

const tile = { width: 4096, height: 256 };

/** No canvas holds a large diagram, and no memory its pixels: it is painted and compressed strip by strip. */
export const drawPng: DrawPng = async (job, { signal, report }) => {
  const { width, height } = job.size;
  const canvas = Object.assign(document.createElement('canvas'), tile);
  const pen = createCanvasPen(canvas, { willReadFrequently: true });
  const breathe = createBreather(signal);
  const { readable, writable } = new CompressionStream('deflate');
  // Reading starts before the first write. With no reader, the stream would fill up and an awaited
  // write would never end.
  const compressed = new Response(readable).arrayBuffer();
  const writer = writable.getWriter();

  try {
    for (let y = 0; y < height; y += tile.height) {
      const tiles: ImageData[] = [];
      for (let x = 0; x < width; x += tile.width) {
        // Tiles at the right and lower edges are cut: a width of 5000 gives tiles of 4096 and 904.
        const size = { width: Math.min(tile.width, width - x), height: Math.min(tile.height, height - y) };
        tiles.push(paintTile(pen, job, { x, y, ...size }));
        await breathe();
      }
      await writer.write(toPngRows(tiles));
      report({ fraction: y / height });
    }
  } finally {
    await writer.close();
  }
  return writePng({ width, height, compressedRows: new Uint8Array(await compressed) });
};

/** The scale is that of the pixels and not the zoom, so that every detail is painted at any size. */
const paintTile = (pen: CanvasPen, { drawing, theme, scale }: PrintJob, { x, y, width, height }: Rectangle) => {
  // Only the drawing's offset is rounded. The tile's whole pixels are added afterwards, so
  // neighbouring tiles meet without a gap or an overlap.
  const left = Math.round(drawing.area.x * scale) + x;
  const top = Math.round(drawing.area.y * scale) + y;
  pen.reset();
  pen.fillStyle = theme.canvas;
  pen.fillRect(0, 0, width, height);
  const view = { x: left / scale, y: top / scale, zoom: 1 };
  drawing.paint({ pen, view, size: { width: width / scale, height: height / scale }, pixelRatio: scale, theme, ruler });

  return pen.getImageData(0, 0, width, height);
};
