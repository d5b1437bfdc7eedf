import { tryParseJson } from '../../common/parseJson.ts';
import type { Definition } from '../../model/field.ts';
import { getNewGuid, type Id } from '../../model/ids.ts';
import { isRecord, recordOrEmpty } from '../../model/objects.ts';
import { getLinks } from '../../modelling/polyglot/links.ts';
import { joinMarks, splitMarks } from './rowMarks.ts';
import type { CellRow, SheetHead } from './sheet.ts';
import { informationSheet } from './sheetNames.ts';
import type { WorkbookRequest } from './writeWorkbook.ts';
import { readWrittenCells, type WrittenCells } from './writtenCells.ts';

/** How a workbook was written, and by which version. An import needs this to know what a person has changed. */
export interface WorkbookInformation {
  /** Tells this workbook from others of the same model, written earlier or later. Earlier versions have none. */
  readonly workbookId?: Id | undefined;
  readonly target?: string | undefined;
  readonly modelId?: Id | undefined;
  readonly definitionsId?: Id | undefined;
  readonly fullPathTechnicalNames: boolean;
  readonly resolvedDefinitions: boolean;
  /** The polyglot models that the model derives from. A workbook only contains their objects. */
  readonly sources?: string | undefined;
  /** The definitions of other files as JSON. No sheet shows them, but references of a new model need them. */
  readonly externalDefinitions?: string | undefined;
  /** What the application has noted on items, by their ids. New ones need it for their scripts. */
  readonly notes?: Readonly<Record<Id, unknown>>;
  /**
   * The marks of the workbook's rows, and of cells that name other objects. If a row still has its mark, nobody has
   * changed it.
   */
  readonly writtenRows: ReadonlySet<string>;
  /** Nothing in workbooks of earlier versions. */
  readonly writtenCells?: WrittenCells;
}

const keys = {
  version: 'Application version',
  workbook: 'Workbook',
  target: 'Target',
  pluginVersion: 'Plugin version',
  model: 'Model',
  definitions: 'Model definitions',
  fullPathTechnicalNames: 'Full path technical names',
  resolvedDefinitions: 'Resolved definitions',
  sources: 'Derived from',
  externalDefinitions: 'External definitions',
  notes: 'Notes for scripts',
  writtenRows: 'Rows as written',
  writtenColumns: 'Columns as written',
  writtenCells: 'Cells as written',
} as const;

interface WrittenItems {
  readonly marks: readonly string[];
  readonly notes: Readonly<Record<Id, unknown>>;
  readonly cells: { readonly columns: string; readonly rows: string };
}

/** Row 2 has the version of the application. */
export const writeInformation = (
  request: WorkbookRequest,
  { marks, notes, cells }: WrittenItems,
): readonly [SheetHead, readonly CellRow[]] => {
  const { target, model, fullPathTechnicalNames, resolvedDefinitions, applicationVersion } = request;
  return [
    {
      name: informationSheet,
      columns: [
        { title: 'Name', isText: true, width: 30 },
        { title: 'Value', isText: true, width: 40 },
      ],
    },
    [
      [keys.version, applicationVersion],
      [keys.workbook, getNewGuid()],
      [keys.target, target.target.link],
      [keys.pluginVersion, target.plugin?.version ?? null],
      [keys.model, model.id],
      [keys.definitions, model.definitions?.id ?? null],
      [keys.fullPathTechnicalNames, String(fullPathTechnicalNames)],
      [keys.resolvedDefinitions, String(resolvedDefinitions)],
      [
        keys.sources,
        getLinks(model)
          .map((link) => link.vodaravoModelName)
          .join(', '),
      ],
      ...writeLongText(keys.externalDefinitions, writeExternalDefinitions(request)),
      ...writeLongText(keys.notes, JSON.stringify(notes)),
      ...writeLongText(keys.writtenRows, joinMarks(marks)),
      ...writeLongText(keys.writtenColumns, cells.columns),
      ...writeLongText(keys.writtenCells, cells.rows),
    ],
  ];
};

/** Divides a long text into parts that fit into cells. */
const writeLongText = (key: string, text: string): readonly CellRow[] =>
  (text.match(/.{1,16000}/gsu) ?? []).map((portion) => [key, portion]);

/** The external definitions that the chosen objects refer to. */
const writeExternalDefinitions = ({ model, chosen, externalDefinitions }: WorkbookRequest): string => {
  const block = externalDefinitions ?? model.externalDefinitions;
  const isUsed = ({ definitionRefs = [] }: Definition): boolean =>
    !chosen || definitionRefs.some(([ownerId = '']) => ownerId === model.id || chosen.has(ownerId));
  const properties = block?.properties?.filter(isUsed) ?? [];
  return properties.length > 0 ? JSON.stringify({ ...block, properties }) : '';
};

export const readInformation = (rows: readonly CellRow[]): WorkbookInformation => {
  const values = new Map(rows.map(([name, value]) => [name, String(value ?? '') || undefined]));
  const readLongText = (key: string): string => rows.flatMap(([name, text]) => (name === key ? [text] : [])).join('');
  const writtenColumns = tryParseJson(readLongText(keys.writtenColumns));
  const isSet = (key: string): boolean => values.get(key)?.toLowerCase() === 'true';
  return {
    workbookId: values.get(keys.workbook),
    target: values.get(keys.target),
    modelId: values.get(keys.model),
    definitionsId: values.get(keys.definitions),
    fullPathTechnicalNames: isSet(keys.fullPathTechnicalNames),
    resolvedDefinitions: isSet(keys.resolvedDefinitions),
    sources: values.get(keys.sources),
    externalDefinitions: readLongText(keys.externalDefinitions),
    notes: recordOrEmpty(tryParseJson(readLongText(keys.notes))),
    writtenRows: splitMarks(readLongText(keys.writtenRows)),
    ...(isRecord(writtenColumns) && {
      writtenCells: readWrittenCells(writtenColumns, readLongText(keys.writtenCells)),
    }),
  };
};
