import type { Rectangle, Size } from '../../model/layout.ts';

/** The shorter side and the longer one, in millimetres. */
const sides = {
  A0: [841, 1189],
  A1: [594, 841],
  A2: [420, 594],
  A3: [297, 420],
  A4: [210, 297],
  Letter: [215.9, 279.4],
  Tabloid: [279.4, 431.8],
  Ledger: [279.4, 431.8],
} as const;

export interface Paper {
  readonly pageSize: keyof typeof sides;
  readonly layout: 'portrait' | 'landscape';
}

/**
 * The margin on every side in millimetres. Printers can't print up to the edge, and the margin contains the header and
 * the footer.
 */
export const pageMargin = 12;

/** In millimetres. */
export const getPaperSize = ({ pageSize, layout }: Paper): Size => {
  const [short, long] = sides[pageSize];
  return layout === 'landscape' ? { width: long, height: short } : { width: short, height: long };
};

/** Returns the printable size of a page in pixels, with 96 pixels per inch. */
export const getRoom = (paper: Paper): Size => {
  const { width, height } = getPaperSize(paper);
  const toPixels = (side: number): number => Math.floor(((side - 2 * pageMargin) * 96) / 25.4);
  return { width: toPixels(width), height: toPixels(height) };
};

/** Returns the largest scale at which a diagram fits on one page. */
export const getFittingScale = (area: Size, paper: Paper): number => {
  const { width, height } = getRoom(paper);
  return Math.min(width / area.width, height / area.height);
};

/** A diagram that is divided into pages. They are numbered from 1, row by row. */
export interface Pages {
  readonly columns: number;
  readonly rows: number;
  /** The area of all pages together, in the diagram's units. */
  readonly area: Rectangle;
}

/** Divides an area into pages. If one page is enough, the diagram is centred on it. */
export const cutIntoPages = (area: Rectangle, paper: Paper, scale: number): Pages => {
  const room = getRoom(paper);
  // A rounding error must not add a page.
  const count = (side: keyof Size): number => Math.max(1, Math.ceil((area[side] * scale) / room[side] - 1e-9));
  const columns = count('width');
  const rows = count('height');
  const width = (columns * room.width) / scale;
  const height = (rows * room.height) / scale;
  const share = columns * rows === 1 ? 0.5 : 0;
  const x = area.x - share * (width - area.width);
  const y = area.y - share * (height - area.height);

  return { columns, rows, area: { x, y, width, height } };
};

export const getPageArea = ({ columns, rows, area }: Pages, page: number): Rectangle => {
  const width = area.width / columns;
  const height = area.height / rows;
  return {
    x: area.x + ((page - 1) % columns) * width,
    y: area.y + Math.floor((page - 1) / columns) * height,
    width,
    height,
  };
};
