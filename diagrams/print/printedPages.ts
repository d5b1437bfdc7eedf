import { mapBreathing, type Breathe } from '../../common/breathe.ts';
import { partBreak } from '../../common/channels/pages.ts';
import type { Rectangle } from '../../model/layout.ts';
import type { Drawing } from '../drawing.ts';
import { isInside } from '../geometry/rectangles.ts';
import { writeSvg } from '../paint/writeSvg.ts';
import { escapeXml } from '../paint/svgPen.ts';
import type { Theme } from '../paint/theme.ts';
import { fontFamily } from '../scene/fonts.ts';
import { getPaperSize, getRoom, pageMargin, type Paper } from './paper.ts';

interface PrintedPages {
  readonly drawing: Drawing;
  readonly theme: Theme;
  readonly paper: Paper;
  /** The size on paper, as a share of that in the window. */
  readonly scale: number;
  /** The area of each page. */
  readonly areas: readonly Rectangle[];
  readonly title: string;
  /** Both may have "{page}", "{pages}" and "{date}" in them. */
  readonly header: string;
  readonly footer: string;
  readonly date: string;
}

const pagesInPart = 16;

/**
 * Writes the HTML from which a PDF is printed. Each page only contains its own part of the diagram, as lines and texts
 * that can be searched.
 */
export const writePrintedPages = async (request: PrintedPages, breathe: Breathe): Promise<string> => {
  const { drawing, theme, paper, scale, areas, title, header, footer, date } = request;
  const writePage = ([index, area]: readonly [number, Rectangle]): string => {
    const values: Readonly<Record<string, string | number>> = { page: index + 1, pages: areas.length, date };
    const fill = (text: string) => escapeXml(text.replace(/\{(page|pages|date)\}/g, (_, word) => String(values[word])));
    const margins = `<header>${fill(header)}</header><footer>${fill(footer)}</footer>`;
    const svg = writeSvg({ ...drawing, area }, { theme, readingZoom: scale, idPrefix: `page${index}-` });
    return `${index > 0 && index % pagesInPart === 0 ? partBreak : ''}<section>${margins}${svg}</section>`;
  };
  const [first] = areas;
  const isWhole = areas.length === 1 && first !== undefined && isInside(drawing.area, first);
  const pages = await mapBreathing([...areas.entries()], writePage, breathe);
  const head = `<meta charset="utf-8"><title>${escapeXml(title)}</title><style>${writeStyle(paper, theme)}${isWhole ? wholeStyle : ''}</style>`;

  return `<!doctype html><html><head>${head}</head><body>${pages.join('')}</body></html>`;
};

/** Large names of containers stand above them, in the margin where there is no other room. */
const wholeStyle = 'svg { overflow: visible; }';

/** Each section is slightly lower than the paper, since a rounding error would otherwise add an empty page. */
const writeStyle = (paper: Paper, theme: Theme): string => {
  const { width, height } = getPaperSize(paper);
  const room = getRoom(paper);
  return `
    @page { size: ${width}mm ${height}mm; margin: 0; }
    body { margin: 0; color: ${theme.text}; font: 12px/16px ${fontFamily}; }
    section { position: relative; height: ${height - 1}mm; contain: strict; }
    section + section { break-before: page; }
    section > * { position: absolute; left: ${pageMargin}mm; width: ${room.width}px; }
    svg { top: ${pageMargin}mm; height: ${room.height}px; text-rendering: geometricPrecision; }
    header, footer { overflow: hidden; text-align: center; text-overflow: ellipsis; white-space: pre; }
    header { top: 6mm; }
    footer { bottom: 5mm; }`;
};
