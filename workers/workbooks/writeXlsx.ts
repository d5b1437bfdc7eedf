/*
 * Turns sheet descriptions and rows into the XML parts of an .xlsx file and passes the zipped
 * bytes to a callback as they arise. A caller starts a sheet, adds its rows in portions, repeats
 * this for further sheets, and finishes once. One sheet is open at a time: its start is written at
 * once, its rows follow, and its end waits until the row count is known. The heads of all sheets
 * are kept, because the parts written last list every sheet. Parts refer to each other by numbers
 * derived from a sheet's position, so the functions that build them must count alike.
 */
import { strToU8, Zip, ZipDeflate } from 'fflate';
import {
  nameColumn,
  type Cell,
  type CellRow,
  type SheetColumn,
  type SheetHead,
} from '../../formats/workbooks/sheet.ts';
import { escapeText, xmlFile } from './xml.ts';

export interface XlsxWriter {
  /** Starts a sheet, to which the next rows belong. */
  startSheet(head: SheetHead): void;
  /**
   * Throws unless a sheet is open, so also after `finish`. Values belong to columns by their
   * position in the row.
   */
  addRows(rows: readonly CellRow[]): void;
  /**
   * Ends the open sheet and the archive. `ZipDeflate` works synchronously, so the last bytes have
   * been emitted when this returns.
   */
  finish(): void;
}

/**
 * Writes a workbook sheet by sheet without keeping any of it, so that its size doesn't matter. Texts are always written
 * as texts, so none can become a formula.
 */
export const createXlsxWriter = (emit: (bytes: Uint8Array) => void): XlsxWriter => {
  const zip = new Zip((error, bytes) => {
    if (error) throw error;
    emit(bytes);
  });
  // For small parts whose content is complete: `true` marks the only chunk as the last one.
  const addFile = (name: string, content: string): void => {
    const file = startFile(zip, name);
    file.push(strToU8(content), true);
  };
  // A sheet's position plus one is its number in file names, `sheetId` and `rId`, so the order
  // here must never change.
  const sheets: SheetHead[] = [];
  let open: { readonly file: ZipDeflate; rowCount: number } | undefined;

  // Does nothing if no sheet is open, which lets `startSheet` call it before the first sheet as
  // well.
  const closeSheet = (): void => {
    const head = sheets.at(-1);
    if (!open || !head) return;
    // The end of the sheet has to come before the files of its notes, since `Zip` holds back the
    // bytes of a file until those added earlier are complete.
    open.file.push(strToU8(writeSheetEnd(head, open.rowCount)), true);
    open = undefined;
    // Notes belong to titles, so their cells are all in row 1.
    const notes = head.columns.flatMap(({ note }, index) =>
      note ? [{ cell: `${nameColumn(index)}1`, index, note }] : [],
    );
    // `writeSheetEnd` and `writeContentTypes` test for notes in the same way. If the three
    // disagreed, the workbook would refer to parts that don't exist, or lack the types of some
    // that do.
    if (notes.length === 0) return;

    const number = sheets.length;
    addFile(`xl/worksheets/_rels/sheet${number}.xml.rels`, writeNoteLinks(number));
    addFile(`xl/comments${number}.xml`, writeNotes(notes));
    addFile(`xl/drawings/vmlDrawing${number}.vml`, writeNoteBoxes(notes));
  };

  return {
    startSheet: (head) => {
      // Has to happen before the push, because `closeSheet` takes the last head as that of the
      // sheet it closes.
      closeSheet();
      sheets.push(head);
      // The count begins at 1 for the row of titles that `writeSheetStart` writes.
      open = { file: startFile(zip, `xl/worksheets/sheet${sheets.length}.xml`), rowCount: 1 };
      open.file.push(strToU8(writeSheetStart(head)));
    },
    addRows: (rows) => {
      const { columns = [] } = sheets.at(-1) ?? {};
      if (!open) throw new Error('No sheet has been started');
      // After the titles, three rows get the numbers 2 to 4 and raise the count to 4, so the next
      // portion begins at 5.
      const first = open.rowCount + 1;
      open.rowCount += rows.length;
      open.file.push(strToU8(rows.map((row, index) => writeRow(row, first + index, columns)).join('')));
    },
    finish: () => {
      closeSheet();
      addFile('xl/workbook.xml', writeWorkbook(sheets));
      addFile('xl/_rels/workbook.xml.rels', writeWorkbookLinks(sheets));
      addFile('xl/styles.xml', stylesFile);
      addFile('_rels/.rels', writeLinks([['rId1', 'officeDocument', 'xl/workbook.xml']]));
      addFile('[Content_Types].xml', writeContentTypes(sheets));
      zip.end();
    },
  };
};

/**
 * The file must be added to the archive before anything is pushed, since `Zip` sets the handler
 * that receives its bytes. Level 1 is the fastest compression.
 */
const startFile = (zip: Zip, name: string): ZipDeflate => {
  const file = new ZipDeflate(name, { level: 1 });
  zip.add(file);
  return file;
};

/** The places of the formats in `stylesFile`. */
const formats = { plain: 0, text: 1, title: 2, greyPlain: 3, greyText: 4, greyTitle: 5 } as const;

const getFormat = ({ isText, isGrey }: SheetColumn): number => {
  if (isGrey) return isText ? formats.greyText : formats.greyPlain;
  return isText ? formats.text : formats.plain;
};

const spreadsheetNamespace = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main';
const linkNamespace = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';

/**
 * Leaves `worksheet` and `sheetData` open for the rows; `writeSheetEnd` closes both.
 */
const writeSheetStart = ({ columns, isActive = false }: SheetHead): string => {
  // Columns count from 1 here. The style applies to cells that aren't in the file, such as the
  // empty ones that `writeRow` leaves out.
  const widths = columns.map(
    (column, index) =>
      `<col min="${index + 1}" max="${index + 1}" width="${column.width ?? 18}" style="${getFormat(column)}" customWidth="1"/>`,
  );
  const titles = columns.map(({ title, isGrey }, index) =>
    writeCell(title, `${nameColumn(index)}1`, isGrey ? formats.greyTitle : formats.title),
  );
  // Keeps the titles in view while the rows below them scroll.
  const pane = '<pane ySplit="1" topLeftCell="A2" activePane="bottomLeft" state="frozen"/>';
  return xmlFile(
    `<worksheet xmlns="${spreadsheetNamespace}" xmlns:r="${linkNamespace}">` +
      `<sheetViews><sheetView tabSelected="${isActive}" workbookViewId="0">${pane}</sheetView></sheetViews>` +
      `${widths.length > 0 ? `<cols>${widths.join('')}</cols>` : ''}<sheetData><row r="1">${titles.join('')}</row>`,
  );
};

const lastPossibleRow = 1_048_576;

/** The choices of cells also apply to rows that a person adds. Some programs note them for each cell, so they end soon after the data. */
const rowsToAdd = 2_000;

const writeSheetEnd = ({ columns }: SheetHead, rowCount: number): string => {
  // With 500 rows and the titles, `rowCount` is 501 and the choices reach row 2501. Near the end
  // of a sheet, the limit keeps the range valid.
  const lastRow = Math.min(rowCount + rowsToAdd, lastPossibleRow);
  const validations = columns.flatMap(({ choices }, index) => {
    const name = nameColumn(index);
    return choices
      ? [
          `<dataValidation type="list" allowBlank="1" showErrorMessage="1" sqref="${name}2:${name}${lastRow}">` +
            `<formula1>${escapeText(choices)}</formula1></dataValidation>`,
        ]
      : [];
  });
  // Without columns, the index would be -1. With 0, the filter still gets a valid range.
  const lastColumn = nameColumn(Math.max(columns.length - 1, 0));
  // The format prescribes this order of elements after the rows. `rId1` is the link to the drawing
  // in `writeNoteLinks`.
  return (
    '</sheetData>' +
    `<autoFilter ref="A1:${lastColumn}${rowCount}"/>` +
    (validations.length > 0
      ? `<dataValidations count="${validations.length}">${validations.join('')}</dataValidations>`
      : '') +
    (columns.some(({ note }) => note) ? '<legacyDrawing r:id="rId1"/>' : '') +
    '</worksheet>'
  );
};

const writeRow = (row: CellRow, number: number, columns: readonly SheetColumn[]): string => {
  let cells = '';
  for (const [index, cell] of row.entries()) {
    const column = columns[index];
    // Gaps do no harm, as each cell states its own place. The strict comparisons keep 0 and
    // `false`, and values beyond the last column are dropped.
    if (!column || cell === null || cell === '') continue;
    // Spreadsheet programs save TRUE as 1 if the cell has the format for text.
    const format = getFormat(typeof cell === 'boolean' ? { ...column, isText: false } : column);
    cells += writeCell(cell, nameOf(index) + number, format);
  }
  return `<row r="${number}">${cells}</row>`;
};

const columnNames: string[] = [];
/**
 * Names are needed for each cell but depend on the index alone, so all sheets and writers share
 * them.
 */
const nameOf = (index: number): string => (columnNames[index] ??= nameColumn(index));

const writeCell = (value: Cell, place: string, format: number): string => {
  const start = `<c r="${place}" s="${format}"`;
  if (typeof value === 'number') return `${start}><v>${value}</v></c>`;
  if (typeof value === 'boolean') return `${start} t="b"><v>${value ? 1 : 0}</v></c>`;
  // Texts stand in the cell itself, since a shared list would have to be kept until the end.
  // `preserve` retains spaces at both ends.
  if (typeof value === 'string')
    return `${start} t="inlineStr"><is><t xml:space="preserve">${escapeText(value)}</t></is></c>`;
  // What remains is an error or null, and null gives no cell.
  return value ? `${start} t="e"><v>${escapeText(value.error)}</v></c>` : '';
};

const writeWorkbook = (sheets: readonly SheetHead[]): string => {
  const entries = sheets.map(
    ({ name }, index) => `<sheet name="${escapeText(name)}" sheetId="${index + 1}" r:id="rId${index + 1}"/>`,
  );
  // `findIndex` returns -1 if no sheet is active; then the first one opens.
  const active = Math.max(
    sheets.findIndex(({ isActive }) => isActive),
    0,
  );
  return xmlFile(
    `<workbook xmlns="${spreadsheetNamespace}" xmlns:r="${linkNamespace}"><bookViews><workbookView activeTab="${active}"/></bookViews><sheets>${entries.join('')}</sheets></workbook>`,
  );
};

type Link = readonly [id: string, kind: string, target: string];

/**
 * Nothing is escaped here, so ids, kinds and targets must be free of XML's special characters.
 * Those in use consist of fixed words and numbers.
 */
const writeLinks = (links: readonly Link[]): string => {
  const entries = links.map(
    ([id, kind, target]) => `<Relationship Id="${id}" Type="${linkNamespace}/${kind}" Target="${target}"/>`,
  );
  return xmlFile(
    `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">${entries.join('')}</Relationships>`,
  );
};

/**
 * The ids must match those in `writeWorkbook`. The styles take the next free one: `rId4` after
 * three sheets. Targets are relative to the folder `xl`.
 */
const writeWorkbookLinks = (sheets: readonly SheetHead[]): string =>
  writeLinks([
    ...sheets.map((_sheet, index): Link => [`rId${index + 1}`, 'worksheet', `worksheets/sheet${index + 1}.xml`]),
    [`rId${sheets.length + 1}`, 'styles', 'styles.xml'],
  ]);

const writeNoteLinks = (number: number): string =>
  writeLinks([
    ['rId1', 'vmlDrawing', `../drawings/vmlDrawing${number}.vml`],
    ['rId2', 'comments', `../comments${number}.xml`],
  ]);

const writeContentTypes = (sheets: readonly SheetHead[]): string => {
  const kinds = 'application/vnd.openxmlformats-officedocument.spreadsheetml';
  // Parts of the same extension differ in type, so these are named one by one. Links and drawings
  // get theirs by extension.
  const parts = [
    ['/xl/workbook.xml', 'sheet.main'],
    ['/xl/styles.xml', 'styles'],
    ...sheets.flatMap(({ columns }, index) => [
      [`/xl/worksheets/sheet${index + 1}.xml`, 'worksheet'],
      ...(columns.some(({ note }) => note) ? [[`/xl/comments${index + 1}.xml`, 'comments']] : []),
    ]),
  ].map(([name, kind]) => `<Override PartName="${name}" ContentType="${kinds}.${kind}+xml"/>`);
  return xmlFile(
    '<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types">' +
      '<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>' +
      '<Default Extension="vml" ContentType="application/vnd.openxmlformats-officedocument.vmlDrawing"/>' +
      `<Default Extension="xml" ContentType="application/xml"/>${parts.join('')}</Types>`,
  );
};

/**
 * The color is written as ARGB, with the opacity first. The order of the calls in `stylesFile`
 * decides the `fillId` of each fill.
 */
const writeFill = (color: string): string =>
  `<fill><patternFill patternType="solid"><fgColor rgb="${color}"/><bgColor indexed="64"/></patternFill></fill>`;

/** `@` is the format for text, which keeps typed values from being converted. */
const stylesFile = xmlFile(
  `<styleSheet xmlns="${spreadsheetNamespace}">` +
    '<fonts count="2"><font><sz val="11"/><name val="Calibri"/></font><font><b/><sz val="11"/><name val="Calibri"/></font></fonts>' +
    `<fills count="4"><fill><patternFill patternType="none"/></fill><fill><patternFill patternType="gray125"/></fill>${writeFill('FFBFBFBF')}${writeFill('FFDCE6F1')}</fills>` +
    '<borders count="1"><border><left/><right/><top/><bottom/><diagonal/></border></borders>' +
    '<cellStyleXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0"/></cellStyleXfs>' +
    '<cellXfs count="6">' +
    [
      'numFmtId="0" fontId="0" fillId="0"',
      'numFmtId="49" fontId="0" fillId="0" applyNumberFormat="1"',
      'numFmtId="49" fontId="1" fillId="3" applyNumberFormat="1" applyFont="1" applyFill="1"',
      'numFmtId="0" fontId="0" fillId="2" applyFill="1"',
      'numFmtId="49" fontId="0" fillId="2" applyNumberFormat="1" applyFill="1"',
      'numFmtId="49" fontId="1" fillId="2" applyNumberFormat="1" applyFont="1" applyFill="1"',
    ]
      .map((format) => `<xf ${format} borderId="0" xfId="0"/>`)
      .join('') +
    '</cellXfs><cellStyles count="1"><cellStyle name="Normal" xfId="0" builtinId="0"/></cellStyles></styleSheet>',
);

interface Note {
  readonly cell: string;
  /**
   * The column, counted from 0: 2 for the cell "C1".
   */
  readonly index: number;
  readonly note: string;
}

const writeNotes = (notes: readonly Note[]): string => {
  const comments = notes.map(
    ({ cell, note }) =>
      `<comment ref="${cell}" authorId="0"><text><t xml:space="preserve">${escapeText(note)}</t></text></comment>`,
  );
  // `authorId` is a place in the list of authors, so there has to be one, even without a name.
  return xmlFile(
    `<comments xmlns="${spreadsheetNamespace}"><authors><author></author></authors><commentList>${comments.join('')}</commentList></comments>`,
  );
};

/** Spreadsheet programs only show a note if there is a box for it. */
const writeNoteBoxes = (notes: readonly Note[]): string => {
  // `place` only makes the ids unique, while `index` ties the box to its column. The anchor names
  // the left, top, right and bottom edges, each as a cell index and an offset: for index 2, the
  // box spans from column 3 to 6 and from row 0 to 6, beside its title.
  const boxes = notes.map(
    ({ index }, place) =>
      `<v:shape id="note${place}" type="#box" style="position:absolute;visibility:hidden;width:240pt;height:90pt" fillcolor="#ffffe1" o:insetmode="auto">` +
      '<v:fill color2="#ffffe1"/><v:path o:connecttype="none"/>' +
      '<x:ClientData ObjectType="Note"><x:MoveWithCells/><x:SizeWithCells/>' +
      `<x:Anchor>${index + 1}, 10, 0, 5, ${index + 4}, 10, 6, 5</x:Anchor>` +
      `<x:AutoFill>False</x:AutoFill><x:Row>0</x:Row><x:Column>${index}</x:Column></x:ClientData></v:shape>`,
  );
  return (
    '<xml xmlns:v="urn:schemas-microsoft-com:vml" xmlns:o="urn:schemas-microsoft-com:office:office" xmlns:x="urn:schemas-microsoft-com:office:excel">' +
    '<v:shapetype id="box" coordsize="21600,21600" o:spt="202" path="m,l,21600r21600,l21600,xe"><v:stroke joinstyle="miter"/><v:path gradientshapeok="t" o:connecttype="rect"/></v:shapetype>' +
    `${boxes.join('')}</xml>`
  );
};
