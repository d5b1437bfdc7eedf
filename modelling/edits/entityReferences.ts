/*
 * Turns entities into references to definitions and keeps those references pointing at a
 * definition that has fields. The conversion swaps the entity's content for a reference, removes
 * its former fields and definitions one by one, and moves its entry from the old definition to the
 * new one. When a definition becomes a reference itself, the entities that stand for it are
 * converted again, each time on the model left by the one before.
 */
import type { Entity } from '../../model/entity.ts';
import type { Definition, ReferenceType } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { changeById } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import { referenceOnlyKeys } from '../../model/propertyRoles.ts';
import { getEmptyDefinitions } from '../items/newEntities.ts';
import { getDefinitionByReference, getItemByPath, isReference } from '../navigation.ts';
import { getReferenceChain } from '../references/chains.ts';
import { createRefText } from '../references/definitions.ts';
import { isReferenceToPolyglot } from '../references/referenceKinds.ts';
import { getReferenceNames } from '../references/referenceNames.ts';
import { followNamesakes } from './followNamesakes.ts';
import type { ModelOfTarget } from './modelOfTarget.ts';
import { addReferencePathToDefinition, removeReferencePathFromDefinition } from './referenceUse.ts';
import { withoutField } from './withoutField.ts';

/**
 * The last id of refIdPath becomes the entity's ref, so an empty path changes nothing.
 */
export interface EntityReference {
  readonly entityId: Id;
  /** The path of the definition. */
  readonly refIdPath: IdPath;
  readonly refType: ReferenceType;
}

/**
 * Makes an entity a reference to a definition. It keeps its names, its place and its own properties, and loses its
 * fields.
 */
export const turnEntityIntoReference = (
  { target, model }: ModelOfTarget,
  { entityId, refIdPath, refType }: EntityReference,
): Model => {
  const entity = indexById(model.collections).get(entityId);
  const ref = refIdPath.at(-1);
  // An entity that already has this ref is left alone, and the same model object is returned.
  if (!entity || ref === undefined || entity.ref === ref) return model;

  const toReference = (left: Entity): Entity => ({
    ...omit(left, referenceOnlyKeys),
    type: 'reference',
    ref,
    refType,
    refIdPath,
    $ref: createRefText(refType, getReferenceNames(model, refIdPath)),
    properties: [],
    definitions: getEmptyDefinitions(),
  });
  // Applied twice: first so that followNamesakes gets the model before and after the change, then
  // to the emptied model, so that the entity ends as a reference without fields whatever the steps
  // between did to it.
  const replaceIn = ({ collections = [], ...others }: Model): Model => ({
    ...others,
    collections: changeById(collections, entityId, toReference),
  });
  const linked = followNamesakes({ target, model }, replaceIn(model), [entityId]);
  // Taken from the entity as it was, because the converted one has empty lists and would give no
  // paths to remove.
  const { properties = [], definitions } = entity;
  const emptied = [
    ...properties.map(({ id }) => [entityId, id]),
    ...(definitions?.properties ?? []).map(({ id }) => [entityId, definitions?.id ?? '', id]),
  ].reduce(
    (left, path) => withoutField({ target, model: left }, path),
    removeReferencePathFromDefinition(linked, [entityId]),
  );
  return addReferencePathToDefinition(replaceIn(emptied), [entityId]);
};

/**
 * Lets entities that stand for a definition follow it when it has become a reference to another one: an entity needs a
 * definition that has the fields itself.
 */
export const redirectEntities = ({ target, model }: ModelOfTarget, definitionPath: IdPath): Model => {
  const definition = getItemByPath(model, definitionPath) as Definition | undefined;
  // A path of one id is an entity, a longer one a field: from [e1], [e1, f1] and [e2] this keeps
  // e1 and e2.
  const entityIds = (definition?.definitionRefs ?? []).flatMap((path) => (path.length === 1 ? path : []));
  if (!definition || entityIds.length === 0) return model;

  const chain = getReferenceChain(definition, (each) => getDefinitionByReference(each, model, 'stored'));
  // The last reference that stays outside the polyglot model names the definition to use. If A
  // refers to B and B to C, which has the fields or is derived from a polyglot definition, B's
  // path to C is taken. Without such a reference the model stays as it is.
  const { refIdPath, refType } = chain.findLast((each) => isReference(each) && !isReferenceToPolyglot(each)) ?? {};
  return refIdPath && refType
    ? entityIds.reduce(
        (changed, entityId) => turnEntityIntoReference({ target, model: changed }, { entityId, refIdPath, refType }),
        model,
      )
    : model;
};
