import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { isReferenceToPolyglot } from '../references/referenceKinds.ts';
import { mapIdPaths } from './mapIdPaths.ts';

/** Paths to the fields of a derived entity lead through its definition, which those of an ordinary model lack. */
export const addDefinitionsToPaths = <Value>(model: Model, value: Value): Value => {
  if (!model.vodaravoDefinitions?.properties?.length) return value;

  const isObject = (id: Id): boolean => indexById(model.collections).has(id) || indexById(model.views).has(id);
  return mapIdPaths(value, (path): IdPath => {
    const [first = '', second] = path;
    const entity = indexById(model.collections).get(first);
    const ref = isReferenceToPolyglot(entity) ? entity?.ref : undefined;
    return ref && second && second !== ref && !isObject(second) ? path.toSpliced(1, 0, ref) : path;
  });
};
