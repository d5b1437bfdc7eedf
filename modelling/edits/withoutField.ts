import type { IdPath } from '../../model/ids.ts';
import type { Definition, Field, TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { beginsWith } from '../itemPaths.ts';
import { getStoredPath } from './changeItemAt.ts';
import { changeChildren, findChild, getChildren } from './fieldTree.ts';
import { forgetInKeys, forgetInRelationships, forgetInViews } from './forgetFields.ts';
import type { ModelOfTarget } from './modelOfTarget.ts';
import { replaceCollectionByAttributes } from './polyglotItems.ts';
import { getReferencePaths, removeReferencePathFromDefinition, replaceReferences } from './referenceUse.ts';

/** Removes a field and all that only made sense with it: relationships, parts of keys and indexes, fields of views. */
export const withoutField = ({ target, model }: ModelOfTarget, path: IdPath): Model => {
  const independent = releaseUsers({ target, model }, path);
  const field = findChild(independent, path);
  // It may have gone with its parent.
  if (!field) return model;

  const unused = getReferencePaths(field, path).reduce(removeReferencePathFromDefinition, independent);
  const forgotten = forgetInKeys(target, forgetInViews(forgetInRelationships(unused, path), path), { field, path });
  return changeChildren(forgotten, path.slice(0, -1), (children) => children.filter(({ id }) => id !== field.id));
};

/** Whoever refers to the definition at a path, or to something in it, gets that content for its own. */
export const releaseUsers = ({ target, model }: ModelOfTarget, path: IdPath): Model => {
  const field = findChild(model, path);
  const stored = getStoredPath(model, path);
  const leadsThere = ({ refIdPath = [] }: TreeItem): boolean => beginsWith(refIdPath, stored);
  // Those in the definition itself come last: the others copy it as it is.
  const users = (field ? getUsers(field) : []).toSorted(
    (left, right) => Number(beginsWith(left, stored)) - Number(beginsWith(right, stored)),
  );

  const release = (changed: Model, user: IdPath): Model => {
    if (user.length > 1) return replaceReferences({ target, model: changed }, user, leadsThere);

    // The fields that a whole entity gets may refer to the definition once more.
    const own = replaceCollectionByAttributes(target, changed, user[0] ?? '');
    return getChildren(own, user).reduce((left, { id }) => release(left, [...user, id]), own);
  };
  return users.reduce(release, model);
};

const getUsers = (field: Definition): readonly IdPath[] => [
  ...(field.definitionRefs ?? []),
  ...(field.properties ?? []).flatMap((child: Field) => getUsers(child)),
];
