import { SaxesParser } from 'saxes';
import { createReadFailure } from '../../formats/reading/readFailure.ts';
import type { Cell, SheetRow } from '../../formats/workbooks/sheet.ts';
import { isDateFormat, writeDate } from './dateFormats.ts';
import { createDamaged, createTooLarge, noWorkbook, openZip, type ZipArchive } from './openZip.ts';
import { unescapeText } from './xml.ts';

export interface XlsxReader {
  readonly sheetNames: readonly string[];
  /** The rows of a sheet that aren't empty, in portions. */
  readonly readSheet: (name: string) => AsyncGenerator<readonly SheetRow[]>;
}

/**
 * Ten times as much as the largest models need. A workbook of a few megabytes can contain any number of rows, which the
 * reader keeps. The bytes are those of the unpacked files. Empty cells count as well.
 */
const usualLimits = { bytes: 2 ** 30, rows: 1_000_000, cells: 100_000_000 };

/** Reads a workbook sheet by sheet. Only the texts that its sheets share stay in memory. */
export const openXlsx = async (path: string, limits = usualLimits): Promise<XlsxReader> => {
  const archive = await openZip(path, limits.bytes);
  const left = { rows: limits.rows, cells: limits.cells };
  const workbook = await findWorkbook(archive);
  const links = await readLinks(archive, workbook);
  const sheets = new Map<string, string>();
  let hasLaterStart = false;
  await parseFile(archive, workbook, {
    open: (name, attributes) => {
      if (name === 'workbookPr') hasLaterStart = /^(1|true)$/.test(attributes['date1904'] ?? '');
      if (name === 'sheet') sheets.set(attributes['name'] ?? '', links.byId.get(findId(attributes)) ?? '');
    },
  });
  const shared = links.byKind.get('sharedStrings') ?? '';
  const styles = links.byKind.get('styles') ?? '';
  let values: SharedValues | undefined;

  return {
    sheetNames: [...sheets.keys()],
    readSheet: async function* readSheet(name) {
      const file = sheets.get(name);
      if (!file || !archive.names.includes(file)) return;
      values ??= {
        texts: archive.names.includes(shared) ? await readSharedTexts(archive, shared) : [],
        dateStyles: archive.names.includes(styles) ? await readDateStyles(archive, styles) : new Set(),
        hasLaterStart,
      };
      yield* readRows(archive, file, { ...values, left });
    },
  };
};

type Attributes = Readonly<Record<string, string>>;

interface Listener {
  readonly open?: (name: string, attributes: Attributes) => void;
  readonly text?: (text: string) => void;
  readonly close?: (name: string) => void;
}

/** Some programs write every tag with a prefix. */
const withoutPrefix = (name: string): string => name.slice(name.indexOf(':') + 1);

const createParser = ({ open, text, close }: Listener) => {
  const parser = new SaxesParser({ xmlns: false });
  parser.on('error', () => {
    throw createDamaged();
  });
  if (open) parser.on('opentag', (tag) => open(withoutPrefix(tag.name), tag.attributes));
  if (text) parser.on('text', text);
  if (close) parser.on('closetag', (tag) => close(withoutPrefix(tag.name)));
  return parser;
};

/** The text of a part, piece by piece. */
async function* readText(archive: ZipArchive, name: string, encoding: BufferEncoding = 'utf8'): AsyncGenerator<string> {
  try {
    for await (const text of archive.read(name).setEncoding(encoding)) yield text as string;
  } catch (error) {
    throw String((error as NodeJS.ErrnoException).code).startsWith('Z_') ? createDamaged() : error;
  }
}

const parseFile = async (archive: ZipArchive, name: string, listener: Listener): Promise<void> => {
  const parser = createParser(listener);
  for await (const text of readText(archive, name)) parser.write(text);
  parser.close();
};

const findId = (attributes: Attributes): string =>
  Object.entries(attributes).find(([name]) => name.endsWith(':id'))?.[1] ?? '';

const findWorkbook = async (archive: ZipArchive): Promise<string> => {
  const name = archive.names.includes('_rels/.rels')
    ? (await readLinks(archive, '')).byKind.get('officeDocument')
    : undefined;
  if (!name || !archive.names.includes(name)) throw createReadFailure(noWorkbook);
  return name;
};

/** The places of the parts that a part refers to. */
const readLinks = async (archive: ZipArchive, name: string) => {
  const folder = name.slice(0, name.lastIndexOf('/') + 1);
  const byId = new Map<string, string>();
  const byKind = new Map<string, string>();
  await parseFile(archive, `${folder}_rels/${name.slice(folder.length)}.rels`, {
    open: (tag, { Id = '', Type = '', Target = '' }) => {
      if (tag !== 'Relationship') return;
      const path = new URL(Target, `file:///${folder}`).pathname.slice(1);
      byId.set(Id, decodeURIComponent(path));
      byKind.set(Type.slice(Type.lastIndexOf('/') + 1), decodeURIComponent(path));
    },
  });
  return { byId, byKind };
};

const readSharedTexts = async (archive: ZipArchive, name: string): Promise<readonly string[]> => {
  const texts: string[] = [];
  let text = '';
  let isText = false;
  let isReading = false;
  await parseFile(archive, name, {
    open: (tag) => {
      if (tag === 'si') text = '';
      // Phonetic guides for Japanese words are written beside the text.
      if (tag === 'rPh') isReading = true;
      isText = tag === 't' && !isReading;
    },
    text: (part) => {
      if (isText) text += part;
    },
    close: (tag) => {
      isText = false;
      if (tag === 'rPh') isReading = false;
      if (tag === 'si') texts.push(unescapeText(text));
    },
  });
  return texts;
};

/** Values that cells only refer to. */
interface SharedValues {
  readonly texts: readonly string[];
  readonly dateStyles: ReadonlySet<number>;
  readonly hasLaterStart: boolean;
}

/** The styles that show a number as a date, by their places in the list of all styles. */
const readDateStyles = async (archive: ZipArchive, name: string): Promise<ReadonlySet<number>> => {
  const codes = new Map<number, string>();
  const dateStyles = new Set<number>();
  let place = -1;
  await parseFile(archive, name, {
    open: (tag, { numFmtId, formatCode = '' }) => {
      if (tag === 'numFmt') codes.set(Number(numFmtId), formatCode);
      if (tag === 'cellXfs') place = 0;
      if (tag !== 'xf' || place < 0) return;
      if (isDateFormat(Number(numFmtId), codes.get(Number(numFmtId)))) dateStyles.add(place);
      place += 1;
    },
    close: (tag) => {
      if (tag === 'cellXfs') place = -1;
    },
  });
  return dateStyles;
};

/** "XFD", the last column in any spreadsheet. */
const lastColumn = 16_383;

/** The number of rows that are sent at once. */
const portionSize = 500;

interface RowsToRead extends SharedValues {
  /** How many rows and cells all sheets together may still have. */
  readonly left: { rows: number; cells: number };
}

async function* readRows(
  archive: ZipArchive,
  name: string,
  { left, ...values }: RowsToRead,
): AsyncGenerator<readonly SheetRow[]> {
  let rows: SheetRow[] = [];
  let number = 0;
  let cells: Cell[] = [];
  let column = -1;
  let type = '';
  let style = 0;
  let value = '';
  let isValue = false;
  let isFormula = false;
  let formula = '';
  const fillMerged = createMergedFiller(await listMerged(archive, name));

  const parser = createParser({
    open: (tag, attributes) => {
      isValue = tag === 'v' || tag === 't';
      isFormula = tag === 'f';
      if (tag === 'row') {
        number = Number(attributes['r'] ?? number + 1);
        cells = [];
        column = -1;
      } else if (tag === 'c') {
        column = attributes['r'] ? readColumn(attributes['r']) : column + 1;
        if (column > lastColumn) throw createTooLarge();
        type = attributes['t'] ?? 'n';
        style = Number(attributes['s'] ?? 0);
        value = '';
        formula = '';
      }
    },
    text: (part) => {
      if (isValue) value += part;
      if (isFormula) formula += part;
    },
    close: (tag) => {
      isValue = false;
      isFormula = false;
      if (tag === 'c') {
        while (cells.length < column) cells.push(null);
        const isWorkedOut = formula === '' || value !== '' || type !== 'n';
        cells[column] = isWorkedOut ? readCell({ type, style, value }, values) : readFormula(formula);
      } else if (tag === 'row' && cells.some(isFilled)) {
        const row = { number, cells: fillMerged(number, cells) };
        left.rows -= 1;
        left.cells -= row.cells.length;
        if (Math.min(left.rows, left.cells) < 0) throw createTooLarge();
        rows.push(row);
      }
    },
  });
  for await (const text of readText(archive, name)) {
    parser.write(text);
    if (rows.length < portionSize) continue;
    yield rows;
    rows = [];
  }
  parser.close();
  if (rows.length > 0) yield rows;
}

/** Cells of a column that a person has merged. */
interface Merged {
  readonly column: number;
  readonly first: number;
  readonly last: number;
}

/** Reads the list of merged cells, which comes behind the rows that need it. */
const listMerged = async (archive: ZipArchive, name: string): Promise<readonly Merged[]> => {
  const merged = new Map<string, Merged>();
  let text = '';
  for await (const part of readText(archive, name, 'latin1')) {
    // An entry may begin in one part and end in the next.
    text = text.slice(-100) + part;
    for (const [, place = '', first, last] of text.matchAll(/<(?:\w+:)?mergeCell ref="([A-Z]+(\d+)):[A-Z]+(\d+)"/g))
      merged.set(place, { column: readColumn(place), first: Number(first), last: Number(last) });
  }
  return [...merged.values()].filter(({ first, last }) => first < last);
};

/** The value of merged cells applies to all of their rows, but the file only has it in the first. */
const createMergedFiller = (merged: readonly Merged[]) => {
  const starts = Map.groupBy(merged, ({ first }) => first);
  const present = new Map<number, { readonly cell: Cell; readonly last: number }>();
  return (row: number, cells: readonly Cell[]): readonly Cell[] => {
    for (const { column, last } of starts.get(row) ?? []) present.set(column, { cell: cells[column] ?? null, last });
    if (present.size === 0) return cells;

    const filled = [...cells];
    for (const [column, { cell, last }] of present) {
      if (row > last) present.delete(column);
      else if (cell !== null && !isFilled(filled[column] ?? null)) {
        while (filled.length < column) filled.push(null);
        filled[column] = cell;
      }
    }
    return filled;
  };
};

/**
 * Scripts save formulas without their results. Such a cell isn't empty, and some spreadsheets write truth values like
 * this.
 */
const readFormula = (formula: string): Cell => {
  const flag = /^(?:(TRUE)|FALSE)\(\)$/i.exec(formula.trim());
  return flag ? Boolean(flag[1]) : { error: 'nothing yet. Save the workbook with a spreadsheet first' };
};

/** The column's index: 27 for "AB12". */
const readColumn = (place: string): number => {
  let column = 0;
  for (let index = 0; index < place.length; index += 1) {
    const code = place.charCodeAt(index);
    if (code < 65) break;
    column = column * 26 + code - 64;
  }
  return column - 1;
};

/** A person may have cleared the cell with a blank. */
const isFilled = (cell: Cell): boolean => cell !== null && (typeof cell !== 'string' || cell.trim() !== '');

interface WrittenCell {
  readonly type: string;
  readonly style: number;
  readonly value: string;
}

const readCell = ({ type, style, value }: WrittenCell, { texts, dateStyles, hasLaterStart }: SharedValues): Cell => {
  switch (type) {
    case 's':
      return texts[Number(value)] || null;
    case 'str':
    case 'inlineStr':
    case 'd':
      return unescapeText(value) || null;
    case 'b':
      return value === '1' || value === 'true';
    case 'e':
      return { error: value };
    default:
      if (value === '') return null;
      return dateStyles.has(style) ? writeDate(Number(value), hasLaterStart) : Number(value);
  }
};
