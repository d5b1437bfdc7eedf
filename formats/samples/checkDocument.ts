import type { TargetConfigs } from '../../config/target.ts';
import { getText } from '../../config/texts/getText.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import { createVelmarix } from '../draft04/velmarix.ts';
import { type JsonSchema, listNamedSchemas } from '../jsonSchema/jsonSchema.ts';
import { toPlainJson } from '../jsonSchema/texts.ts';
import { convertCollectionToJsonSchema } from '../jsonSchema/writeSchema.ts';

interface DocumentCheck {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly collection: TreeItem;
  readonly data: unknown;
}

export const checkIsValidCollectionData = (check: DocumentCheck): boolean =>
  validateCollectionFakeData(check).length === 0;

/** Why a made-up document doesn't fit its entity. It may leave fields out: the ordinary sample fills those in. */
export const validateCollectionFakeData = ({ target, model, collection, data }: DocumentCheck): readonly string[] => {
  const whole = convertCollectionToJsonSchema({
    target,
    model,
    collection,
    schemaType: 'standard',
    definitionsRender: 'internal',
    schemaDraftVersion: 'draft-04',
    removeIds: true,
  });
  const schema = withoutRequired(whole);
  const errors = createVelmarix().validate({ instance: toPlainJson(data), schema, quorvelanParams: { target } });

  return errors.map(({ constraintName = '', instanceContext, desc = '' }) =>
    getText(target, 'CENTRAL_PANE___SCHEMA_VIOLATION', {
      constraintName,
      place: instanceContext ?? '',
      description: desc,
    }).trimEnd(),
  );
};

/** Items of arrays aren't filled in, and alternatives are told apart by what they require: those keep it. */
const withoutRequired = (schema: JsonSchema): JsonSchema => ({
  ...omit(schema, ['required']),
  properties: Object.fromEntries(
    listNamedSchemas(schema['properties']).map(([name, each]) => [name, withoutRequired(each)]),
  ),
});
