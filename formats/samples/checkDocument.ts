import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import type { ValidationError } from '../draft04/evaluation.ts';
import { createVelmarix } from '../draft04/velmarix.ts';
import { mapJsonSchema } from '../jsonSchema/jsonSchema.ts';
import { convertCollectionToJsonSchema } from '../jsonSchema/writeSchema.ts';

interface DocumentCheck {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly collection: TreeItem;
  readonly data: unknown;
}

export const checkIsValidCollectionData = (check: DocumentCheck): boolean =>
  validateCollectionFakeData(check).length === 0;

/** Where the document of an entity's function doesn't fit the entity. It may leave fields out: those are generated. */
export const validateCollectionFakeData = ({ data, ...request }: DocumentCheck): readonly string[] => {
  const whole = convertCollectionToJsonSchema({
    ...request,
    schemaType: 'standard',
    schemaDraftVersion: 'draft-04',
    definitionsRender: 'internal',
  });
  const schema = mapJsonSchema({ type: 'object', ...whole }, (node) =>
    omit(node, ['required', 'minProperties', 'dependencies']),
  );
  const quorvelanParams = { target: request.target, jsonDataType: 'JSON' };

  return createVelmarix().validate({ instance: data, schema, quorvelanParams }).map(describe);
};

const describe = ({ instanceContext, constraintName, constraintValue, testedValue, desc }: ValidationError): string =>
  `${instanceContext}: ${desc ?? `${JSON.stringify(testedValue)} breaks "${constraintName}": ${JSON.stringify(constraintValue)}`}`;
