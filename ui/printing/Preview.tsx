import { useEffect, useRef, type CSSProperties } from 'react';
import { getText } from '../../config/texts/getText.ts';
import { writePageRanges } from '../../diagrams/print/pageRanges.ts';
import { fontRuler as ruler } from '../../diagrams/scene/fonts.ts';
import { createCanvasPen } from '../diagram/stage/canvasPen.tsx';
import type { PrintJob } from './printJob.ts';

interface PreviewProps {
  readonly job: PrintJob;
  readonly onChoosePages: (ranges: string) => void;
}

/** The longer side of the painted picture. */
const side = 800;

/** Below this scale, the details that the file has would be a grey haze. The picture is a sketch, as in the window. */
const sketchScale = 0.15;
/** In a sketch, names of containers stand above them. */
const nameRoom = 10;

/** The diagram with the edges of its pages. A press on a page takes it out or in; keys do that in the list of pages. */
export const Preview = ({ job, onChoosePages }: PreviewProps) => {
  const { drawing, theme, pages, isTooLarge } = job;
  const readingZoom = pages && job.scale;
  const area = pages?.area ?? drawing.area;
  const { x, width } = area;
  const fitting = side / Math.max(width, area.height);
  const isSketch = fitting < sketchScale;
  const y = isSketch ? Math.min(area.y, drawing.area.y - nameRoom / fitting) : area.y;
  const height = area.y + area.height - y;
  const canvas = useRef<HTMLCanvasElement>(null);

  useEffect(() => {
    if (!canvas.current) return;
    const scale = fitting * devicePixelRatio;
    Object.assign(canvas.current, { width: Math.ceil(width * scale), height: Math.ceil(height * scale) });
    const pen = createCanvasPen(canvas.current);
    pen.fillStyle = theme.canvas;
    pen.fillRect(0, 0, canvas.current.width, canvas.current.height);
    const zoom = isSketch ? fitting : 1;
    const view = { x: x * zoom, y: y * zoom, zoom };
    const size = { width: width * zoom, height: height * zoom };
    drawing.paint({ pen, view, size, pixelRatio: scale / zoom, readingZoom, theme, ruler });
  }, [drawing, theme, fitting, isSketch, readingZoom, x, y, width, height]);

  const count = pages && !isTooLarge ? pages.columns * pages.rows : 0;
  const chosen = new Set(job.chosenPages);
  const toggle = (page: number) => {
    const others = job.chosenPages.filter((each) => each !== page);
    onChoosePages(writePageRanges(chosen.has(page) ? others : [...others, page]));
  };

  return (
    <div className="print-sheet" style={{ '--ratio': width / height, '--columns': pages?.columns } as CSSProperties}>
      <canvas ref={canvas} role="img" aria-label={job.name} />
      {count > 1 && (
        <div className="print-pages" style={{ top: `${(100 * (area.y - y)) / height}%` }}>
          {Array.from({ length: count }, (_, index) => (
            <button
              key={index}
              type="button"
              tabIndex={-1}
              aria-label={getText('MODAL_WINDOW___PRINT_PAGE', { page: index + 1 })}
              aria-pressed={chosen.has(index + 1)}
              onClick={() => toggle(index + 1)}
            >
              <span>{index + 1}</span>
            </button>
          ))}
        </div>
      )}
    </div>
  );
};
