import { adaptModelOnOpen } from '../../../formats/modelFile/fieldTypes.ts';
import { detectTypeOfJsonData } from '../../../formats/modelFile/modelKinds.ts';
import { parseModelFile } from '../../../formats/modelFile/parseModelFile.ts';
import { toListedRow, type ListedRow } from '../listed/listedRow.ts';
import { getModelRows } from '../rows/modelTree.ts';
import { listRows } from '../rows/rowList.ts';
import type { RowReader } from '../rows/rowTexts.ts';
import { searchData, type Search } from './search.ts';

export interface FoundRow extends ListedRow {
  readonly filePath: string;
}

/** The result of a search in files. */
export interface FoundInFiles {
  readonly search: Search;
  /** One tree after the other, each from its model down. */
  readonly rows: readonly FoundRow[];
  readonly matches: number;
}

export type FileProblem = 'access' | 'target' | 'notModel' | 'parse';

export interface FileSearch {
  /** The reader of the open model. The rows of the file are read in the same way. */
  readonly reader: RowReader;
  readonly search: Search;
  readonly text: string;
  readonly filePath: string;
  /** How the model's row names the file. */
  readonly shownPath: string;
}

/** Searches the model of a file as the open one is searched. */
export const searchFile = (request: FileSearch): Omit<FoundInFiles, 'search'> | FileProblem => {
  const { search, text, filePath, shownPath } = request;
  const { target } = request.reader;
  // Without the repairs of opening, which take most of its time and change no name.
  const parsing = parseModelFile(text);
  if (parsing.kind !== 'document') return isOtherJson(text) ? 'notModel' : 'parse';
  const { model } = parsing.document;
  if (model.appTarget !== target.target.link) return 'target';

  const reader = { ...request.reader, model: adaptModelOnOpen(model, target) };
  const findings = searchData(getModelRows(reader), reader, search);
  const rows = (findings ? listRows(findings.rows) : []).map((row) => ({
    ...toListedRow(reader, row, row.category === 'model' ? shownPath : ''),
    // Copies of a model have the same ids.
    key: filePath + row.key,
    filePath,
  }));
  return { rows, matches: findings?.exactMatchedItems.length ?? 0 };
};

const isOtherJson = (text: string): boolean => {
  try {
    return detectTypeOfJsonData(JSON.parse(text)) !== 'quorvelanSchema';
  } catch {
    return false;
  }
};
