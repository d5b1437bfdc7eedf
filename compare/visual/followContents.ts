import type { Entity } from '../../model/entity.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getDefinitionByReferenceWithoutReferenceDiffResolving, isReference } from '../../modelling/navigation.ts';
import { mapIdPaths } from '../../modelling/polyglot/mapIdPaths.ts';

/**
 * The content of an entity may be its own on one side, and come from another definition on the other. Paths that led to
 * its fields on either side lead there in the merged model, whichever of these it has now.
 */
export const followContents = (merged: Model, sides: readonly Model[]): Model => {
  const places = new Map<Id, EntityPlace>();
  for (const entity of merged.collections ?? []) {
    const former = sides.flatMap((side) => {
      const known = indexById(side.collections).get(entity.id);
      return known ? findContent(known, side) : [];
    });
    const now = findContent(entity, merged);
    if (former.some(({ definition, block }) => definition !== now.definition || block !== now.block)) {
      places.set(entity.id, { ...now, former });
    }
  }
  if (places.size === 0) return merged;

  return mapIdPaths(merged, (path) => {
    const place = places.get(path[0] ?? '');
    return place && path.length > 1 ? follow(path, place) : path;
  });
};

/** The ids that lead to the fields of an entity and to its internal definitions. */
interface Content {
  readonly definition: Id | undefined;
  readonly block: Id | undefined;
}

interface EntityPlace extends Content {
  readonly former: readonly Content[];
}

const findContent = (entity: Entity, model: Model): Content => {
  const definition = isReference(entity)
    ? getDefinitionByReferenceWithoutReferenceDiffResolving(entity, model)
    : undefined;
  return { definition: definition?.id, block: (definition ?? entity).definitions?.id };
};

const follow = ([entityId = '', ...steps]: IdPath, { definition, block, former }: EntityPlace): IdPath => {
  const isFormer = (key: keyof Content, id: Id | undefined): boolean =>
    id !== undefined && former.some((content) => content[key] === id);
  const inside = isFormer('definition', steps[0]) || steps[0] === definition ? steps.slice(1) : steps;
  const [first, ...below] = inside;
  const led = block && isFormer('block', first) ? [block, ...below] : inside;

  return [entityId, ...(definition ? [definition] : []), ...led];
};
