import type { Definition, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { without } from '../../model/lists.ts';
import type { Model, PolyglotModelPath } from '../../model/model.ts';
import { getTopItems } from '../../model/modelParts.ts';
import { omit, withChanges } from '../../model/objects.ts';
import { isUsed } from '../../modelling/external/unusedDefinitions.ts';
import { findDerivedObjects, type ObjectDefinition } from '../../modelling/polyglot/links.ts';
import { findReferredIds } from '../../modelling/polyglot/source.ts';

/** Removes definitions of other models that nothing refers to, and the polyglot models of which none is left. */
export const withoutUnusedDefinitions = (model: Model, sides: readonly Model[]): Model => {
  const { externalDefinitions, vodaravoDefinitions, vodaravoModelPaths } = model;
  const external = externalDefinitions?.properties && without(externalDefinitions.properties, isLeftOver(sides));
  const used = findUsedDefinitions(model);
  const polyglot =
    vodaravoDefinitions?.properties && without(vodaravoDefinitions.properties, ({ id }) => !used.has(id));
  const dropped = vodaravoDefinitions?.properties?.filter(({ id }) => !used.has(id)) ?? [];
  const links = new Set(polyglot?.map(({ link }) => link));

  return withChanges(model, {
    ...(external && { externalDefinitions: withChanges(externalDefinitions, { properties: external }) }),
    ...(polyglot && { vodaravoDefinitions: withChanges(vodaravoDefinitions, { properties: polyglot }) }),
    ...(vodaravoModelPaths &&
      dropped.length > 0 && {
        vodaravoModelPaths: vodaravoModelPaths
          .filter(({ vodaravoModelPath }) => links.has(vodaravoModelPath))
          .map((row) => leaveOut(row, dropped)),
      }),
  });
};

/** A side that has a definition without any reference to it has put it there on purpose. */
const isLeftOver =
  (sides: readonly Model[]) =>
  (definition: Definition): boolean =>
    !isUsed(definition) &&
    sides.every(({ externalDefinitions }) => {
      const earlier = indexById(externalDefinitions?.properties).get(definition.id);
      return !earlier || isUsed(earlier);
    });

/** Definitions that an object of the model comes from, or that one of its fields or of these definitions refers to. */
const findUsedDefinitions = (model: Model): ReadonlySet<Id> => {
  const definitions = (model.vodaravoDefinitions?.properties ?? []) as readonly ObjectDefinition[];
  if (definitions.length === 0) return new Set();

  const derivedObjects = findDerivedObjects(model);
  const followed = definitions.filter(({ id }) => derivedObjects.has(id));
  const own: readonly TreeItem[] = getTopItems(omit(model, ['vodaravoDefinitions']) as Model);
  return new Set([...followed.map(({ id }) => id), ...findReferredIds([...followed, ...own], definitions)]);
};

/** A definition without an object told that the model does without that. From now on, its link says so. */
const leaveOut = (row: PolyglotModelPath, dropped: readonly Definition[]): PolyglotModelPath => {
  const ids = dropped.filter(({ link }) => link === row.vodaravoModelPath).map(({ id }) => id);
  return ids.length > 0 ? { ...row, leftOutIds: [...new Set([...(row.leftOutIds ?? []), ...ids])] } : row;
};
