/*
 * Lengthens id paths inside a value: where a path goes from an entity that is a reference straight
 * to a field, the ids between the two are inserted after the first one. The steps come from the
 * collections alone, so a model without such entities gets its value back as it is.
 */
import { memoizeWith } from '../../common/memoize.ts';
import type { Entity } from '../../model/entity.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { isReference } from '../navigation.ts';
import { getFieldHolder } from '../references/chains.ts';
import { isReferenceToPolyglot } from '../references/referenceKinds.ts';
import { mapIdPaths } from './mapIdPaths.ts';

/** Paths to the fields of an entity that stands for a definition lead through that, which those of others lack. */
export const addDefinitionsToPaths = <Value>(model: Model, value: Value): Value => {
  const steps = model.collections && listSteps(model.collections, model);
  if (!steps?.size) return value;

  const isObject = (id: Id): boolean => indexById(model.collections).has(id) || indexById(model.views).has(id);
  return mapIdPaths(value, (path): IdPath => {
    const [first = '', second] = path;
    const [ref, ...others] = steps.get(first) ?? [];
    // With the step d for entity e, [e, f] becomes [e, d, f]. Left alone are [e], [e, d, f], and a
    // path whose second id is an entity or a view.
    return ref && second && second !== ref && !isObject(second) ? path.toSpliced(1, 0, ref, ...others) : path;
  });
};

/** The ids between an entity and its fields. */
const listSteps = memoizeWith(
  (entities: readonly Entity[], model: Model): ReadonlyMap<Id, IdPath> =>
    new Map(
      entities.filter(isReference).map((entity) => {
        const isDerived = isReferenceToPolyglot(entity);
        return [entity.id, isDerived ? [entity.ref ?? ''] : getFieldHolder(model, entity).ids.slice(1)];
      }),
    ),
);
