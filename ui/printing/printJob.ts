import type { Drawing } from '../../diagrams/drawing.ts';
import type { Theme } from '../../diagrams/paint/theme.ts';
import { readPageRanges } from '../../diagrams/print/pageRanges.ts';
import { cutIntoPages, getFittingScale, getPageArea, type Pages } from '../../diagrams/print/paper.ts';
import type { Size } from '../../model/layout.ts';
import type { PrintSettings } from './printSettings.ts';

/** A diagram, and what a person chose for it. */
export interface PrintChoice extends PrintSettings {
  readonly drawing: Drawing;
  /** Nothing until the person chooses one. */
  readonly zoom?: number | 'fit' | undefined;
  /** The pages as typed: "1-3, 7". Without it all pages that show something. */
  readonly pageRanges?: string | undefined;
}

/** All that the file is made from. */
export interface PrintJob extends Omit<PrintChoice, 'zoom'>, PrintPlan {
  readonly name: string;
  readonly theme: Theme;
}

interface PrintPlan {
  readonly zoom: number | 'fit';
  readonly scale: number;
  /** The size of an image, in pixels. */
  readonly size: Size;
  /** An image has none. */
  readonly pages?: Pages;
  readonly chosenPages: readonly number[];
  /** Whether it is too large for a printer, or for the programs that would have to open it. */
  readonly isTooLarge: boolean;
}

const mostPages = 2000;
const mostPixels = 2 ** 31;

export const planPrint = (choice: PrintChoice): PrintPlan => {
  const { drawing, outputFormat, pageRanges } = choice;
  const { area } = drawing;
  const zoom = getZoom(choice);
  const scale = zoom === 'fit' ? getFittingScale(area, choice) : zoom;
  const size = {
    width: Math.max(1, Math.floor(area.width * scale)),
    height: Math.max(1, Math.floor(area.height * scale)),
  };
  if (isImage(outputFormat)) {
    const isTooLarge = outputFormat === 'png' && size.width * size.height > mostPixels;
    return { zoom, scale, size, chosenPages: [], isTooLarge };
  }

  const pages = cutIntoPages(area, choice, scale);
  const count = pages.columns * pages.rows;
  const isTooLarge = count > mostPages;
  const listFilledPages = (): readonly number[] =>
    readPageRanges('1-', count).filter((page) => count === 1 || !drawing.isBlank?.(getPageArea(pages, page)));
  return {
    zoom,
    scale,
    size,
    pages,
    chosenPages: isTooLarge ? [] : pageRanges === undefined ? listFilledPages() : readPageRanges(pageRanges, count),
    isTooLarge,
  };
};

const isImage = (format: PrintSettings['outputFormat']): boolean => format === 'png' || format === 'svg';

/** Unless the person says otherwise, a diagram shrinks to one page as long as it stays readable. */
const getZoom = (choice: PrintChoice): PrintPlan['zoom'] => {
  const { drawing, outputFormat, zoom } = choice;
  if (outputFormat === 'highResolutionPdf') return 'fit';
  if (isImage(outputFormat)) return typeof zoom === 'number' ? zoom : 1;

  const fitting = getFittingScale(drawing.area, choice);
  return zoom ?? (fitting >= 0.5 && fitting < 1 ? 'fit' : 1);
};
