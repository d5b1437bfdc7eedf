/*
 * Builds one shape from the documents of several sources, which all feed the same inference. For
 * each source, a sample is set up first if the options ask for one. Then its values are added,
 * either from the content in memory or line by line from the file. Values that aren't records only
 * lead to a warning, whereas a line that can't be parsed ends the whole reading.
 */
import { getTargetText } from '../../config/texts/getText.ts';
import { isRecord } from '../../model/objects.ts';
import { isExistingType } from '../../modelling/fieldTypes/fieldTypes.ts';
import { toSampleDocument } from '../dynamoDb/readItems.ts';
import { findTypedItems } from '../dynamoDb/typedItems.ts';
import type { ReadRequest, ReadWarning } from '../reading/reader.ts';
import type { Place } from '../reading/readFailure.ts';
import { readLines, type SourceFile } from '../reading/sourceFile.ts';
import { convertDynamoDbToJsonData } from '../samples/dynamoDb.ts';
import { createParseFailure, isFilled } from './loadContent.ts';
import { parseJson } from './parseJson.ts';
import { createSampler, getSampleDocSize, isRecordSampling } from './sampling.ts';
import { createInference, type Shape } from './shapes.ts';

export interface DocumentSource {
  readonly file: SourceFile;
  /** What the documents are called in the file, if that says it. */
  readonly name?: string;
  /** A document or a list of them. Nothing for a file with one document per line, which is never held as a whole. */
  readonly content?: unknown;
}

/** Infers the shape of the documents in the sources: of all, unless the options ask for a sample. */
export const inferShape = async (
  request: ReadRequest,
  sources: readonly DocumentSource[],
): Promise<{ readonly shape: Shape; readonly warnings: readonly ReadWarning[]; readonly hasTypedItems: boolean }> => {
  const { target, options, report } = request;
  const sampling = options.settings?.['recordSampling'];
  const message = getTargetText(target, 'READING_DOCUMENTS___NO_DOCUMENT');
  const warnings: ReadWarning[] = [];
  const inference = createInference(target.target.link === 'JSON');
  // Only targets with sets need to tell them from lists.
  const toDocument = isExistingType(target, 'stringSet') ? toSampleDocument : convertDynamoDbToJsonData;
  let hasTypedItems = false;

  for (const source of sources) {
    const { file, content } = source;
    // Places name the file only if it isn't the requested one.
    const inFile = file === request.file ? {} : { file: file.name };
    // Kept per source, so that many stray values give a single warning with their count and the
    // first place.
    const strays: { count: number; place?: Place } = { count: 0 };
    const add = (value: unknown, place: Place): void => {
      const items = findTypedItems(value);
      if (items) hasTypedItems = true;
      if (items) return items.forEach((item) => inference.add(toDocument(item)));
      if (isRecord(value)) return inference.add(value);
      strays.count += 1;
      strays.place ??= place;
    };

    // Asked exactly once for each document that was counted, in the same order, because the
    // sampler is created for that total.
    let isTaken = (): boolean => true;
    if (isRecordSampling(sampling)) {
      const total = await countDocuments(source);
      // At least one document is read, even if the computed size is 0. An empty source has 1 < 0
      // as its comparison below, so it gets neither a warning nor a sampler.
      const read = Math.max(1, getSampleDocSize(total, sampling));
      report(getTargetText(target, 'JSON_RE_LOG___READ_FILE', { type: file.name, documents: total, max: read }));
      if (read < total) {
        warnings.push({
          message: getTargetText(target, 'READING_DOCUMENTS___SAMPLED', { read, total }),
          place: inFile,
        });
        isTaken = createSampler(total, read);
      }
    }

    if (content === undefined) await addLines({ ...request, file }, { isTaken, add, inFile });
    else for (const value of listOf(content)) if (isTaken()) add(value, inFile);
    if (strays.count > 0) warnings.push({ message, skipped: 'value', ...strays });
  }
  return { shape: inference.shape, warnings, hasTypedItems };
};

interface Receiver {
  readonly isTaken: () => boolean;
  readonly add: (value: unknown, place: Place) => void;
  readonly inFile: Place;
}

const addLines = async ({ file, target, report }: ReadRequest, { isTaken, add, inFile }: Receiver): Promise<void> => {
  // Counts blank lines too and runs on across the batches, so that places match the lines of the
  // file.
  let line = 0;
  for await (const lines of readLines(file)) {
    for (const text of lines) {
      line += 1;
      if (!isFilled(text)) continue;

      // Documents outside of the sample are parsed too: whether a file counts as broken must not depend on the options.
      const parsed = parseJson(text);
      if ('fault' in parsed) {
        // The line comes last to replace one from the parser, which sees just this text.
        const place = { ...inFile, ...parsed.place, line };
        throw createParseFailure(target, { fault: parsed.fault, place, type: 'ND JSON' });
      }
      // A line is taken or left as a whole: a list of three documents in it counts as one for the
      // sampler.
      if (isTaken()) for (const value of listOf(parsed.value)) add(value, { ...inFile, line });
    }
    report(getTargetText(target, 'JSON_RE_LOG___NDJSON_READ_LINES', { lines: line }));
  }
};

/**
 * For a file with one document per line, this is an additional pass through the file, made only
 * for sampling. It has to count as the reading does: filled lines there, entries of the list
 * otherwise.
 */
const countDocuments = async ({ file, content }: DocumentSource): Promise<number> => {
  if (content !== undefined) return listOf(content).length;

  let count = 0;
  for await (const lines of readLines(file)) count += lines.filter(isFilled).length;
  return count;
};

/**
 * Lists are flattened by one level, so [a, [b, [c]]] gives a, b and [c]. Typed items are unwrapped
 * here already, which lets them be counted and sampled one by one.
 */
const listOf = (content: unknown): readonly unknown[] =>
  (Array.isArray(content) ? content.flat() : [content]).flatMap((document) => findTypedItems(document) ?? [document]);
