import type { Definition, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { without } from '../../model/lists.ts';
import type { Model, PolyglotModelPath } from '../../model/model.ts';
import { getTopItems } from '../../model/modelParts.ts';
import { omit, withChanges } from '../../model/objects.ts';
import { isUsed } from '../../modelling/external/unusedDefinitions.ts';
import { findFollowers, type ObjectDefinition } from '../../modelling/polyglot/links.ts';
import { findReferredIds } from '../../modelling/polyglot/source.ts';

/**
 * The model without definitions of other models that nothing in it stands for or refers to, and without the polyglot
 * models that all of theirs are gone of.
 */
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

/** One that a side has without any reference was put there to stay. */
const isLeftOver =
  (sides: readonly Model[]) =>
  (definition: Definition): boolean =>
    !isUsed(definition) &&
    sides.every(({ externalDefinitions }) => {
      const earlier = indexById(externalDefinitions?.properties).get(definition.id);
      return !earlier || isUsed(earlier);
    });

/** Those that an object of the model follows, and those that any of these or of its own fields refers to. */
const findUsedDefinitions = (model: Model): ReadonlySet<Id> => {
  const definitions = (model.vodaravoDefinitions?.properties ?? []) as readonly ObjectDefinition[];
  if (definitions.length === 0) return new Set();

  const followers = findFollowers(model);
  const followed = definitions.filter(({ id }) => followers.has(id));
  const own: readonly TreeItem[] = getTopItems(omit(model, ['vodaravoDefinitions']) as Model);
  return new Set([...followed.map(({ id }) => id), ...findReferredIds([...followed, ...own], definitions)]);
};

/** A definition without an object told that the model does without that. From now on, its link says so. */
const leaveOut = (row: PolyglotModelPath, dropped: readonly Definition[]): PolyglotModelPath => {
  const ids = dropped.filter(({ link }) => link === row.vodaravoModelPath).map(({ id }) => id);
  return ids.length > 0 ? { ...row, leftOutIds: [...new Set([...(row.leftOutIds ?? []), ...ids])] } : row;
};
