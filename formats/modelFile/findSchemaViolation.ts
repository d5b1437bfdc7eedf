import { Ajv, type ErrorObject } from 'ajv';
import { memoize } from '../../common/memoize.ts';
import { getPersistenceSchema } from '../../config/registry/persistenceSchema.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Model } from '../../model/model.ts';
import { isRecord } from '../../model/objects.ts';

export interface SchemaViolation {
  /** The place of the fault, by names: "collections/orders/properties/total/minLength". */
  readonly place: string;
  /** The rule that is violated: "type". */
  readonly constraintName: string;
  readonly description: string;
}

/** The first part of a model that isn't valid for its target. */
export const findSchemaViolation = (model: Model, target: TargetConfigs): SchemaViolation | undefined => {
  const validate = getValidator(target);
  if (validate(model)) return undefined;

  const [error] = validate.errors ?? [];
  return error && describe(error, model);
};

const getValidator = memoize((target: TargetConfigs) =>
  new Ajv({ strict: false, verbose: true }).compile(getPersistenceSchema(target)),
);

const describe = (
  { instancePath, keyword, message = '', parentSchema }: ErrorObject,
  model: Model,
): SchemaViolation => {
  const place = getPathWithNames(instancePath, model);
  // An empty text is allowed in place of a list, a record or a number. Any other text there isn't too long, but of the
  // wrong type.
  return keyword === 'maxLength' || keyword === 'pattern'
    ? { place, constraintName: 'type', description: `must be ${parentSchema?.['type'][0]}` }
    : { place, constraintName: keyword, description: message };
};

/** Replaces the positions in a path by names. */
const getPathWithNames = (pointer: string, model: Model): string => {
  let value: unknown = model;
  const parts = pointer
    .split('/')
    .slice(1)
    .map((part) => part.replaceAll('~1', '/').replaceAll('~0', '~'));

  return parts
    .map((part) => {
      const isPosition = Array.isArray(value);
      value = typeof value === 'object' && value !== null ? Reflect.get(value, part) : undefined;
      const name = isPosition && isRecord(value) ? (value['collectionName'] ?? value['name']) : undefined;
      return typeof name === 'string' && name !== '' ? name : part;
    })
    .join('/');
};
