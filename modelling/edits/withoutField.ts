import type { TargetConfigs } from '../../config/target.ts';
import type { IdPath } from '../../model/ids.ts';
import type { Definition, Field } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { changeChildren, findChild } from './fieldTree.ts';
import { forgetInKeys, forgetInRelationships, forgetInViews } from './forgetFields.ts';
import { getReferencePaths, removeReferencePathFromDefinition, replaceReferenceByAttributes } from './referenceUse.ts';

export const withoutField = (
  { target, model }: { readonly target: TargetConfigs; readonly model: Model },
  path: IdPath,
): Model => {
  const field = findChild(model, path);
  // It may have gone with its parent.
  if (!field) return model;

  // Whoever refers to a definition keeps its content.
  const independent = getUsers(field).reduce(
    (changed, user) => replaceReferenceByAttributes(target, changed, user),
    model,
  );
  const unused = getReferencePaths(field, path).reduce(removeReferencePathFromDefinition, independent);
  const forgotten = forgetInKeys(target, forgetInViews(forgetInRelationships(unused, path), path), { field, path });
  return changeChildren(forgotten, path.slice(0, -1), (children) => children.filter(({ id }) => id !== field.id));
};

const getUsers = (field: Definition): readonly IdPath[] => [
  ...(field.definitionRefs ?? []),
  ...(field.properties ?? []).flatMap((child: Field) => getUsers(child)),
];
