import { Ajv, type ErrorObject } from 'ajv';
import { memoize } from '../../common/memoize.ts';
import { getPersistenceSchema } from '../../config/registry/persistenceSchema.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Model } from '../../model/model.ts';
import { isRecord } from '../../model/objects.ts';

export interface SchemaViolation {
  /** Where it is, by names: "collections/orders/properties/total/minLength". */
  readonly place: string;
  /** The rule that is broken: "type". */
  readonly constraintName: string;
  readonly description: string;
}

/** The first thing in a model that its target doesn't know in this form. */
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
  // Lists, records and numbers may be emptied to a text. Any other text isn't too long, but of the wrong type.
  return keyword === 'maxLength' || keyword === 'pattern'
    ? { place, constraintName: 'type', description: `must be ${parentSchema?.['type'][0]}` }
    : { place, constraintName: keyword, description: message };
};

/** Nobody counts entities: names take the places of positions. */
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
