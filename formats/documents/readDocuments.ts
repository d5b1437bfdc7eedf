/*
 * Turns the documents of one or more sources into a single entity and wraps it in a read result.
 * The flow is linear: a shape is inferred from the sources, pattern fields may be folded into it,
 * the shape is drafted as an entity, and buildParts makes the model parts from that. Warnings
 * gather in one array along the way, so inference, drafting and building all report through it.
 * References to entities read earlier are added last, because they need the finished entity.
 */
import { escapeHtml } from '../../common/escape.ts';
import { checkFeature } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import { relationshipDbRef } from '../../modelling/relationships/reverseEngineered.ts';
import { buildParts } from '../drafts/buildParts.ts';
import { isNormalizing } from '../drafts/finishParts.ts';
import { withSets } from '../dynamoDb/readItems.ts';
import type { Question, ReadRequest, ReadResult } from '../reading/reader.ts';
import { createReadFailure } from '../reading/readFailure.ts';
import { getNameWithoutExtension } from '../reading/sourceFile.ts';
import { draftEntity } from './draftOfShape.ts';
import { type DocumentSource, inferShape } from './inferShape.ts';
import { defaultPatternOptions, optimizePatternFields, type PatternExample } from './patternFields.ts';
import type { Shape } from './shapes.ts';
import { detectTypeOfJsonData } from '../modelFile/modelKinds.ts';

/** One entity for the documents of all sources, named after the first one. */
export const readDocuments = async (request: ReadRequest, sources: readonly DocumentSource[]): Promise<ReadResult> => {
  const { target, earlier, report } = request;
  const name = sources[0]?.name ?? getNameWithoutExtension(sources[0]?.file.name ?? '');

  report(getTargetText(target, 'JSON_RE_LOG___CONVERT_DOCUMENTS_TO_JSON_SCHEMA'));
  const inferred = await inferShape(request, sources);
  // Without a counted document there is nothing to draft from, so the read ends here with a
  // failure instead of an empty entity.
  if (inferred.shape.count === 0) throw createReadFailure(getTargetText(target, 'READING_DOCUMENTS___NO_DOCUMENTS'));

  const isModelFile = sources.some(isSavedModel);
  // Nobody is asked about the keys of a model before they are asked whether it is meant as data.
  const ask = isModelFile ? () => Promise.resolve(true) : request.ask;
  // The substitute ask reaches only this call; buildParts below still gets the original request.
  const shape = await offerPatternFields({ ...request, ask }, inferred.shape, name);
  const warnings = [...inferred.warnings];
  const entity = draftEntity(shape, {
    target,
    path: name,
    isNormalizing: isNormalizing(request.options),
    warn: (warning) => warnings.push(warning),
  });
  // withSets runs over the drafted fields only if inference met typed items; the copy leaves the
  // drafted entity itself as it was.
  const drafted = inferred.hasTypedItems ? { ...entity, fields: entity.fields.map(withSets) } : entity;
  const { parts, ...result } = buildParts(request, { entities: [drafted] }, warnings);

  const entities = [...earlier, parts].flatMap(({ collections = [] }) => collections);
  // The references are computed over old and new entities together, then narrowed to those that
  // touch the new entity as parent or child. Without the filter, links between two earlier
  // entities would be added again with each read.
  const references = relationshipDbRef(target, entities).filter(
    ({ parentCollection, childCollection }) =>
      parentCollection !== undefined && [parentCollection, childCollection].includes(entity.id),
  );
  return {
    ...result,
    parts: { ...parts, relationships: [...(parts.relationships ?? []), ...references] },
    content: 'document',
    ...(isModelFile && { isModelFile }),
  };
};

const isSavedModel = ({ content }: DocumentSource): boolean => detectTypeOfJsonData(content) === 'quorvelanSchema';

const offerPatternFields = async (request: ReadRequest, shape: Shape, name: string): Promise<Shape> => {
  const { target, options, report, ask } = request;
  if (checkFeature(target, 'disablePatternField')) return shape;

  report(getTargetText(target, 'JSON_RE_LOG___DETECT_PATTERN_FIELDS'));
  // Settings of the request override the defaults key by key. If nothing is found, the shape stays
  // as inferred and no question is asked.
  const found = optimizePatternFields(shape, name, { ...defaultPatternOptions, ...options.settings });

  return found && (await ask(getPatternQuestion(target, found.example))) ? found.shape : shape;
};

/**
 * Path, keys and pattern come from the documents and land in markup, hence the escaping. The
 * lookbehind adds a plural "s" where none is: "Field" becomes "Fields", and "Fields" stays.
 */
export const getPatternQuestion = (target: TargetConfigs, { path, keys, pattern }: PatternExample): Question => ({
  title: getTargetText(target, 'READING_DOCUMENTS___PATTERN_FIELDS'),
  markup: getTargetText(target, 'MODAL_WINDOW__PATTERN_FOUND', {
    collectionsLabel: getTargetText(target, 'OBJECT___BROWSER_COLLECTION').toLowerCase(),
    fieldLabel: getTargetText(target, 'OBJECT___BROWSER_FIELDS').replace(/(?<!s)$/, 's'),
    fieldsLabel: getTargetText(target, 'CONTEXT_MENU___FIELD').toLowerCase(),
    path: escapeHtml(path),
    examples: escapeHtml(keys.join('\n')),
    patternExample: escapeHtml(pattern),
  }),
  yes: getTargetText(target, 'MODAL_WINDOW___YES'),
  no: getTargetText(target, 'MODAL_WINDOW___NO'),
  unattendedAnswer: false,
});
