import type { Sliced } from '../../common/breathe.ts';
import type { Definition } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import type { ModelOfTarget } from '../edits/modelOfTarget.ts';
import { replaceCollectionByAttributes } from '../edits/polyglotItems.ts';
import { replaceReferenceByAttributes } from '../edits/referenceUse.ts';

interface Replacing extends ModelOfTarget {
  /** Of external definitions. All when left out. */
  readonly ids?: ReadonlySet<Id> | undefined;
  /** Hears how much is done, from 0 to 1. */
  readonly tell?: (fraction: number) => void;
}

/** Every field and entity that refers to these definitions gets their content for its own. */
export function* replaceByAttributesAllExternalReferences({ target, model, ids, tell }: Replacing): Sliced<Model> {
  const paths = listUsers(model, ids);
  let replaced = model;
  // A reference that was added inside of another has a new path once that is replaced, so it comes first.
  for (const [index, path] of paths.toSorted((one, other) => other.length - one.length).entries()) {
    tell?.(index / paths.length);
    replaced =
      path.length === 1
        ? replaceCollectionByAttributes(target, replaced, path[0] ?? '')
        : replaceReferenceByAttributes(target, replaced, path);
    yield;
  }
  return replaced;
}

export const listUsers = ({ externalDefinitions }: Model, ids?: ReadonlySet<Id>): readonly IdPath[] =>
  (externalDefinitions?.properties ?? []).filter(({ id }) => ids?.has(id) ?? true).flatMap(getUsers);

const getUsers = ({ definitionRefs = [], properties = [] }: Definition): readonly IdPath[] => [
  ...definitionRefs,
  ...properties.flatMap(getUsers),
];
