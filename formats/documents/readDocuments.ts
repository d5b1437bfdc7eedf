import { checkFeature } from '../../config/features/features.ts';
import { getText } from '../../config/texts/getText.ts';
import { isRecord } from '../../model/objects.ts';
import { relationshipDbRef } from '../../modelling/relationships/reverseEngineered.ts';
import { buildParts } from '../drafts/buildParts.ts';
import type { ReadRequest, ReadResult, ReadWarning } from '../importing/reader.ts';
import { createReadFailure } from '../importing/readFailure.ts';
import { getNameWithoutExtension } from '../importing/sourceFile.ts';
import { draftEntity } from './draftOfShape.ts';
import { defaultPatternOptions, optimizePatternFields } from './patternFields.ts';
import { createSampler, getSampleDocSize, isRecordSampling } from './sampling.ts';
import { createInference, type Shape } from './shapes.ts';

/** One entity, called after the file, for a document or a list of them. */
export const readDocuments = (request: ReadRequest, content: unknown): ReadResult => {
  const { target, report } = request;
  const values: readonly unknown[] = Array.isArray(content) ? content.flat() : [content];
  const documents = values.filter(isRecord);
  const { isTaken, warnings } = startSampling(request, documents.length);
  const message = getText(target, 'READING_DOCUMENTS___NO_DOCUMENT');
  const others = values.filter((value) => !isRecord(value)).map(() => ({ message, skipped: 'value' }));

  report(getText(target, 'JSON_RE_LOG___CONVERT_DOCUMENTS_TO_JSON_SCHEMA'));
  const { shape, add } = createInference();
  for (const document of documents) if (isTaken()) add(document);

  const isModelFile = isRecord(content) && typeof content['appTarget'] === 'string' && 'collections' in content;
  return { ...readShape(request, shape, [...warnings, ...others]), ...(isModelFile && { isModelFile }) };
};

/** All documents are read, unless the person's options ask for a sample. */
export const startSampling = (
  { target, options }: ReadRequest,
  total: number,
): { readonly isTaken: () => boolean; readonly warnings: readonly ReadWarning[] } => {
  const sampling = options.settings?.['recordSampling'];
  const read = isRecordSampling(sampling) ? getSampleDocSize(total, sampling) : total;
  if (read >= total) return { isTaken: () => true, warnings: [] };

  const message = getText(target, 'READING_DOCUMENTS___SAMPLED', { read, total });
  return { isTaken: createSampler(total, read), warnings: [{ message }] };
};

/** The entity for what documents were seen to be, and beside it the one with pattern fields, where there are any. */
export const readShape = (request: ReadRequest, shape: Shape, warnings: readonly ReadWarning[]): ReadResult => {
  const { target, file, options, report } = request;
  if (!shape.variants.has('document')) throw createReadFailure(getText(target, 'READING_DOCUMENTS___NO_DOCUMENTS'));

  const result = { ...buildEntity(request, shape, warnings), content: 'document' as const };
  if (checkFeature(target, 'disablePatternField')) return result;

  report(getText(target, 'JSON_RE_LOG___DETECT_PATTERN_FIELDS'));
  const name = getNameWithoutExtension(file.name);
  const found = optimizePatternFields(shape, name, { ...defaultPatternOptions, ...options.settings });
  if (!found) return result;

  return { ...result, patternFields: { ...found.example, parts: buildEntity(request, found.shape, []).parts } };
};

const buildEntity = (request: ReadRequest, shape: Shape, found: readonly ReadWarning[]): ReadResult => {
  const { target, file, earlier } = request;
  const warnings = [...found];
  const path = getNameWithoutExtension(file.name);
  const entity = draftEntity(shape, { target, path, warn: (warning) => warnings.push(warning) });
  const { parts, ...result } = buildParts(request, { entities: [entity] }, warnings);

  const entities = [...earlier, parts].flatMap(({ collections = [] }) => collections);
  const references = relationshipDbRef(target, entities).filter(
    ({ parentCollection, childCollection }) =>
      parentCollection !== undefined && (parentCollection === entity.id || childCollection === entity.id),
  );
  return { ...result, parts: { ...parts, relationships: [...(parts.relationships ?? []), ...references] } };
};
