/*
 * Builds the text that a sample document is stored under. The segments come from the first key
 * field whose structure has any rows; each is read on its own, turned into text and joined in
 * order. Only if that text is empty does control pass to the first key field, for a generated
 * value or its sample. Every value goes through `toText`, so that what has no plain text counts as
 * missing and the next source is tried.
 */
import { getDigits } from '../../common/bson/longNumbers.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import { getNewGuid } from '../../model/ids.ts';
import { isBlank, listRows, pick } from '../../model/objects.ts';
import { findKeyInDocument } from '../../modelling/keys/documentPaths.ts';
import { resolvePointer } from '../jsonSchema/jsonSchema.ts';
import { getSampleValue } from '../samples/sampleDocument.ts';
import type { ScriptJob } from '../writing/writer.ts';

/** The key of a sample document: from the key's structure, its fake data or its sample, or else a new UUID. */
export const getKeyFieldSample = async (job: ScriptJob, entity: Entity, document: unknown): Promise<string> => {
  const { target, model, options, evaluateFakes } = job;
  const keyFields = (entity.properties ?? []).filter(({ primaryKey }) => primaryKey);
  const generate = (values: object): Promise<unknown> => {
    // An entity without a key field lends its own id to the generated value.
    const field: Field = { id: keyFields[0]?.id ?? entity.id, type: 'string', ...values };
    return getSampleValue({
      target,
      model,
      collection: entity,
      field,
      evaluateFakes,
      ...pick(options, ['fakerLocalization']),
    });
  };
  const readSegment = async (segment: Readonly<Record<string, unknown>>): Promise<unknown> => {
    const { segmentType, segmentKey, segmentValue, segmentRegex, segmentSample } = segment;
    if (segmentType === 'constant' || segmentType === 'separator') return segmentValue;
    // The sample wins over the pattern. With neither, the segment adds no text.
    if (segmentType === 'pattern') return segmentSample || (segmentRegex && generate({ pattern: segmentRegex }));

    // A segment of another type gets no keys here, so it ends as empty text, as does a key that is
    // not found in the document's structure.
    const keys = segmentType === 'field' ? listRows(segmentKey) : [];
    const paths = keys.flatMap((key) => findKeyInDocument(model, entity, key) ?? []);
    return paths.map(({ names }) => toText(resolvePointer(document, names))).join('');
  };

  const segments = keyFields.map((field) => listRows(field.primaryKeyStructure)).find(({ length }) => length > 0);
  // `Promise.all` keeps the order of the segments: a constant `user`, a separator `:` and a field
  // with 42 give `user:42`.
  const structured = (await Promise.all((segments ?? []).map(readSegment))).map(toText).join('');
  if (structured) return structured;

  const { fakerFunction, sample }: Partial<Field> = keyFields[0] ?? {};
  const fallback = toText(sample) || getNewGuid();
  return fakerFunction ? toText(await generate({ fakerFunction, sample: fallback })) || fallback : fallback;
};

/**
 * Objects and arrays become empty text, since `String` would put `[object Object]` into a key.
 */
const toText = (value: unknown): string =>
  isBlank(value) || typeof value === 'object' ? '' : (getDigits(value) ?? String(value));
