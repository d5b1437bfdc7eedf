/*
 * Reads a main file and the files combined with it, and decides for each whether it holds a schema
 * or documents. Schemas become results at once, one per file, while documents are collected and
 * read together after the loop. Each read gets the parts of the results before it as "earlier", so
 * the order of files matters. Read failures are set aside and turn into warnings as long as one
 * file could be opened and read. At the end all results are folded into one.
 */
import { memoize } from '../../common/memoize.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import { isRecord } from '../../model/objects.ts';
import { type AvroTypes, collectAvroTypes, convertAvroSchema, isAvroSchema } from '../avro/avroSchema.ts';
import type { JsonSchema } from '../jsonSchema/jsonSchema.ts';
import type { Reader, ReadRequest, ReadResult } from '../reading/reader.ts';
import { createReadFailure, isReadFailure, type ReadFailure } from '../reading/readFailure.ts';
import type { SourceFile } from '../reading/sourceFile.ts';
import { splitBatch } from '../dynamoDb/typedItems.ts';
import { isValidatorFile, readValidator } from '../mongoDb/readValidator.ts';
import type { DocumentSource } from './inferShape.ts';
import { hasSchemaKeyword, isJsonSchema } from './isJsonSchema.ts';
import { getNotation, hasDocumentsInLines, loadContent, type Notation } from './loadContent.ts';
import { readDocuments } from './readDocuments.ts';

/** Reads a JSON Schema, a validator of MongoDB, a document, a list of documents, or one document per line. */
export const readJson: Reader = (request) => readFile(request, 'json');

/** Reads a schema written in YAML, a document, or several documents. */
export const readYaml: Reader = (request) => readFile(request, 'yaml');

const readFile = async (request: ReadRequest, notation: Notation): Promise<ReadResult> => {
  const { file, combined = [] } = request;
  const sources: DocumentSource[] = [];
  const results: ReadResult[] = [];
  const failures: ReadFailure[] = [];
  for (const each of [file, ...combined]) {
    try {
      const source = await openSource(request, each, getNotation(each, notation));
      // Parts made in this call count as earlier ones for the next file, beside those that the
      // caller gave.
      const earlier = [...request.earlier, ...results.map(({ parts }) => parts)];
      const result = await readAsSchema({ ...request, file: each, earlier }, source.content);
      if (result) results.push({ ...result, content: 'schema' });
      else sources.push(source);
    } catch (error) {
      // Only failures of reading are tolerated for a single file. Other errors end the whole read.
      if (!isReadFailure(error)) throw error;
      failures.push(error);
    }
  }
  // With no source and no result, the warnings would have nothing to hang on, so the first failure
  // is thrown. Past this line there is at least one result to reduce below, which has no initial
  // value.
  if (failures[0] && sources.length + results.length === 0) throw failures[0];
  // Other documents are combined, but a batch names the table of each.
  const batches = sources.flatMap(({ file: from, content }) =>
    splitBatch(content).map(([name, batch]): DocumentSource => ({ file: from, name, content: batch })),
  );
  // A file that was split into batches must not be read a second time as a plain document.
  const others = sources.filter((source) => !batches.some((batch) => batch.file === source.file));
  // Two files that both hold items for a table "a" give one group, so "a" becomes one entity and
  // not two.
  const tables = Map.groupBy(batches, ({ name }) => name);
  for (const each of [...tables.values(), ...(others.length > 0 ? [others] : [])]) {
    const earlier = [...request.earlier, ...results.map(({ parts }) => parts)];
    results.push(await readDocuments({ ...request, earlier }, each));
  }

  const result = results.reduce(joinResults);
  if (failures.length === 0) return result;

  // A broken file doesn't keep the others from being combined.
  const left = failures.map(({ message, place }) => ({ message, ...(place && { place }), skipped: 'file' }));
  return { ...result, warnings: [...(result.warnings ?? []), ...left] };
};

const openSource = async (request: ReadRequest, file: SourceFile, notation: Notation): Promise<DocumentSource> => {
  const { target, options, report } = request;
  // Such a file isn't loaded here: the source carries no content, and inferShape gets the file
  // itself.
  if (notation === 'json' && (options.ndjson || (await hasDocumentsInLines(file)))) return { file };

  report(
    getTargetText(
      target,
      notation === 'yaml' ? 'YAML_RE_LOG___START_PARSING_YAML' : 'JSON_RE_LOG___START_PARSING_JSON',
    ),
  );
  try {
    return { file, content: await loadContent(target, file, notation) };
  } catch (error) {
    // Only a failure in a combined file needs the file's name in its place; the main file's
    // failure passes unchanged.
    if (!isReadFailure(error) || file === request.file) throw error;
    throw Object.assign(error, { place: { ...error.place, file: file.name } });
  }
};

/**
 * Returns undefined for content that is to be read as documents. Validators are tested before
 * plain schemas, and Avro is converted first and then sent through the same checks once more.
 */
const readAsSchema = async (request: ReadRequest, content: unknown): Promise<ReadResult | undefined> => {
  if (isValidatorFile(content)) return readValidator(request, content);
  if (isAvroSchema(content, request.file.name)) return readAsSchema(request, await convertAvro(request, content));
  if (!isRecord(content) || !(request.options.isSchema || isJsonSchema(content))) return undefined;
  // An empty object passes, as it is a valid schema that allows anything. Other content without a
  // schema keyword is refused, even if the options call it a schema.
  if (Object.keys(content).length > 0 && !hasSchemaKeyword(content))
    throw createReadFailure(getTargetText(request.target, 'READING___NO_SCHEMA'));

  return (await import('./readSchemaFile.ts')).readSchemaFile(request, content);
};

/** Many projects have a file for each record, and records use each other. */
const convertAvro = async ({ target, openAll }: ReadRequest, content: unknown): Promise<JsonSchema> => {
  try {
    return convertAvroSchema(content);
  } catch (error) {
    // The neighbouring files are opened only after the schema has failed on its own, and only if
    // the request can open them.
    if (!isReadFailure(error) || !openAll) throw error;
    return convertAvroSchema(content, await loadAvroTypes(target)(await openAll()));
  }
};

/**
 * Memoized by target and then by list of files, so that many records of one project don't parse
 * the same neighbours again.
 */
const loadAvroTypes = memoize((target: TargetConfigs) =>
  memoize(async (files: readonly SourceFile[]): Promise<AvroTypes> => {
    const schemas = files.filter(({ name, size }) => /\.(?:avsc|json)$/i.test(name) && size < largestSchema);
    // A neighbour that can't be loaded counts as undefined, since it may have nothing to do with
    // the schema being read.
    const contents = await Promise.all(schemas.map((file) => loadContent(target, file, 'json').catch(() => undefined)));
    return collectAvroTypes(contents);
  }),
);

/** In bytes. Larger files hold documents. */
const largestSchema = 1024 * 1024;

/** Only documents can be combined. A schema among them stays an entity of its own. */
const joinResults = (first: ReadResult, second: ReadResult): ReadResult => {
  const join = <Item>(one: readonly Item[] = [], other: readonly Item[] = []): readonly Item[] => [...one, ...other];

  // Properties that aren't listed below come from the second result, so the last one wins. The
  // same holds for an origin that both have.
  return {
    ...second,
    parts: {
      collections: join(first.parts.collections, second.parts.collections),
      definitions: join(first.parts.definitions, second.parts.definitions),
      relationships: join(first.parts.relationships, second.parts.relationships),
    },
    warnings: join(first.warnings, second.warnings),
    reducedChoices: join(first.reducedChoices, second.reducedChoices),
    origins: { ...first.origins, ...second.origins },
  };
};
