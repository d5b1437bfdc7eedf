/*
 * Checks a custom document against its entity in two independent ways. `validateEntityFakeData`
 * converts the entity to a draft-04 schema, relaxes it and turns the errors of the validator into
 * texts. `findPlainTexts` walks the document and the fields side by side, to find what such a
 * schema can't express: a text where the database has a type of its own. Neither calls the other,
 * so a caller that wants both results must ask for both.
 */
import type { Violation } from '../../common/channels/samples.ts';
import { checkFeature } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { omit, ownValue, recordOrEmpty } from '../../model/objects.ts';
import { validateByVelmarix } from '../draft04/velmarix.ts';
import { resolveEntity } from '../jsonSchema/findDefinition.ts';
import { type JsonSchema, listNamedSchemas, toPointerStep } from '../jsonSchema/jsonSchema.ts';
import { toPlainJson } from '../jsonSchema/texts.ts';
import { convertEntityToJsonSchema } from '../jsonSchema/writeSchema.ts';
import { createFieldFinder } from './fieldsOfValues.ts';

export interface DocumentCheck {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly collection: TreeItem;
  readonly data: unknown;
}

/**
 * Doesn't cover the violations that `findPlainTexts` reports.
 */
export const checkIsValidEntityData = (check: DocumentCheck): boolean => validateEntityFakeData(check).length === 0;

/**
 * The reasons why a custom document doesn't fit its entity. It may leave fields out, which the ordinary sample adds.
 */
export const validateEntityFakeData = ({ target, model, collection, data }: DocumentCheck): readonly string[] => {
  const whole = convertEntityToJsonSchema({
    target,
    model,
    collection,
    schemaType: 'standard',
    definitionsRender: 'internal',
    schemaDraftVersion: 'draft-04',
    removeIds: true,
  });
  // A document without a required city passes, while one whose city has the wrong type still
  // fails.
  const schema = withoutRequired(toPlainJson(whole) as JsonSchema);
  const errors = validateByVelmarix({
    mostSteps: 20_000,
    instance: toPlainJson(data),
    schema,
    quorvelanParams: { target },
  });

  // An error may lack its details, and `trimEnd` removes the space that an empty description can
  // leave at the end.
  return errors.map(({ constraintName = '', instanceContext, desc = '' }) =>
    getTargetText(target, 'CENTRAL_PANE___SCHEMA_VIOLATION', {
      constraintName,
      place: instanceContext ?? '',
      description: desc,
    }).trimEnd(),
  );
};

/** Removes required names, since items of arrays aren't completed. Alternatives keep theirs, which distinguish them. */
const withoutRequired = (schema: JsonSchema): JsonSchema => ({
  ...omit(schema, ['required']),
  properties: Object.fromEntries(
    listNamedSchemas(schema['properties']).map(([name, each]) => [name, withoutRequired(each)]),
  ),
});

/**
 * Texts in fields with a type that only the database has. A standard schema doesn't distinguish the two, but the
 * database does.
 */
export const findPlainTexts = ({ target, model, collection, data }: DocumentCheck): readonly Violation[] => {
  const root = resolveEntity(collection, model);
  const visit = (value: unknown, field: TreeItem | undefined, path: string): readonly Violation[] => {
    // A value without a known field is skipped with everything below it.
    if (!field) return [];
    if (typeof value === 'string') {
      // For a field of type objectId, the text "abc" is reported as "must be objectId, written as
      // ObjectId("…")". A type without an entry in `literals` accepts texts, and those that start
      // with `$__` pass in any field.
      const literal = value.startsWith('$__') ? undefined : ownValue(literals, field.type ?? '');
      return literal ? [{ keyword: 'type', path, message: `must be ${field.type}, written as ${literal}` }] : [];
    }

    // A name may have several types in alternatives.
    const findField = createFieldFinder(
      { ...field, properties: field.properties?.filter(({ choice }) => !choice) },
      { model, root },
    );
    // Items of arrays are visited by their place, which gives paths such as "/lines/0/item".
    // Numbers, booleans and null have no entries, so the descent ends there.
    const entries = Array.isArray(value) ? [...value.entries()] : Object.entries(recordOrEmpty(value));
    return entries.flatMap(([step, each]) => visit(each, findField(step), `${path}/${toPointerStep(String(step))}`));
  };

  return checkFeature(target, 'forwardEngineering.jsonData.enableBson') ? visit(data, root, '') : [];
};

/**
 * The keys decide which types are checked, and the values appear only in the message.
 */
const literals: Readonly<Record<string, string>> = {
  objectId: 'ObjectId("…")',
  date: 'ISODate("…")',
  timestamp: 'Timestamp(…)',
  binary: 'BinData(0, "…")',
  regex: '/…/',
};
