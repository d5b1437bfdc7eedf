/*
 * Reads JSON text either as a whole or line by line. A quick look at the first two filled lines,
 * or the ndjson option, picks the way. Whole files are parsed at once and handed to readContent,
 * whereas lines are parsed one at a time and added to a running inference, whose shape readShape
 * turns into the result. Both ways report a parse fault through the same failure, with its place.
 */
import { getText } from '../../config/texts/getText.ts';
import { isRecord } from '../../model/objects.ts';
import type { Reader, ReadRequest, ReadResult, ReadWarning } from '../importing/reader.ts';
import { createReadFailure, type Place } from '../importing/readFailure.ts';
import { readLines, type SourceFile } from '../importing/sourceFile.ts';
import { parseJson } from './parseJson.ts';
import { readContent } from './readContent.ts';
import { readShape, startSampling } from './readDocuments.ts';
import { isRecordSampling } from './sampling.ts';
import { createInference } from './shapes.ts';

/** A JSON Schema, a document, a list of documents, or one document a line. */
export const readJson: Reader = async (request) => {
  const { file, target, options, report } = request;
  // This comes before readText, so a file of lines isn't loaded into memory as a whole.
  if (options.ndjson || (await hasDocumentsInLines(file))) return readNdjson(request);

  const text = await file.readText();
  if (text.trim() === '') throw createReadFailure(getText(target, 'READING___EMPTY_FILE'));

  report(getText(target, 'JSON_RE_LOG___START_PARSING_JSON'));
  const parsed = parseJson(text);
  if ('fault' in parsed) throw createParseFailure(request, { ...parsed, type: 'JSON' });

  return readContent(request, parsed.value);
};

/** Exports are often called ".json" all the same. A whole object in the first line, and another after it, tell. */
const hasDocumentsInLines = async (file: SourceFile): Promise<boolean> => {
  let first: string | undefined;
  for await (const lines of readLines(file)) {
    for (const line of lines.filter(isFilled)) {
      // Reached at the second filled line. The lines "{" and "}" fail here, as the second doesn't
      // open an object; '{"a":1}' followed by '{"a":2}' passes.
      if (first !== undefined) return line.trimStart().startsWith('{') && 'value' in parseJson(first);
      if (!line.trimStart().startsWith('{')) return false;
      first = line;
    }
  }
  // Fewer than two filled lines: one object alone is read as ordinary JSON.
  return false;
};

const isFilled = (line: string): boolean => /\S/.test(line);

/** Never holds more than a piece of the file. */
const readNdjson = async (request: ReadRequest): Promise<ReadResult> => {
  const { file, target, options, report } = request;
  // Counting takes an extra pass over the file, so it is done only for the sampling that needs a
  // total.
  const total = isRecordSampling(options.settings?.['recordSampling']) ? await countDocuments(file) : 0;
  const sampling = startSampling(request, total);
  const warnings: ReadWarning[] = [...sampling.warnings];
  const message = getText(target, 'READING_DOCUMENTS___NO_DOCUMENT');
  const { shape, add } = createInference();

  let line = 0;
  for await (const lines of readLines(file)) {
    for (const text of lines) {
      // Counted before blank and unsampled lines are skipped, so that a reported line matches the
      // one in the file.
      line += 1;
      // The order matters: a blank line must not use up a turn of the sampling, as countDocuments
      // leaves it out as well.
      if (!isFilled(text) || !sampling.isTaken()) continue;

      const parsed = parseJson(text);
      if ('fault' in parsed) {
        throw createParseFailure(request, { fault: parsed.fault, place: { ...parsed.place, line }, type: 'ND JSON' });
      }
      // A line may hold a list, whose records are added one by one. Other values cost a warning,
      // not the read.
      for (const value of Array.isArray(parsed.value) ? parsed.value : [parsed.value]) {
        if (isRecord(value)) add(value);
        else warnings.push({ message, place: { line }, skipped: 'value' });
      }
    }
    report(getText(target, 'JSON_RE_LOG___NDJSON_READ_LINES', { lines: line }));
  }
  return readShape(request, shape, warnings);
};

const countDocuments = async (file: SourceFile): Promise<number> => {
  let count = 0;
  for await (const lines of readLines(file)) count += lines.filter(isFilled).length;
  return count;
};

const createParseFailure = (
  { target }: ReadRequest,
  { fault, place, type }: { readonly fault: string; readonly place: Place; readonly type: string },
): Error =>
  createReadFailure(`${getText(target, 'MODAL_WINDOW___INVALID_JSON_FILE', { type })}: ${fault}`, {
    title: getText(target, 'MODAL_WINDOW___ERROR_PARSING_JSON_DOC'),
    place,
  });
