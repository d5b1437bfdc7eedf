/*
 * Recognises targets for API models and derives their schemas from a polyglot model.
 * `deriveSchemas` has `growApiModel` build the new model, then compares ids before and after to
 * report what was added or removed.
 */
import { polyglotTarget } from '../../config/builtInTargets.ts';
import { checkFeature } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Model } from '../../model/model.ts';
import { listEntitiesAndViews } from '../../model/modelParts.ts';
import { growApiModel } from '../../modelling/api/growApiModel.ts';
import type { ModelOfTarget } from '../../modelling/edits/modelOfTarget.ts';
import { getLinkKind } from '../../modelling/external/links.ts';
import type { UpdatedModel } from '../../modelling/polyglot/updating/updateFromSource.ts';
import { listObjectIds } from '../../modelling/polyglot/links.ts';
import { getNonStructureDefinitionsWithPath } from '../../modelling/references/definitions.ts';
import type { Wish } from './wish.ts';

/** The entities of such a model are its requests. Those of a polyglot model become its schemas. */
export const isApiTarget = (target: TargetConfigs): boolean => checkFeature(target, 'apiTarget');

/** Schemas follow their entities as external definitions. A template is filled for each of them. */
export const deriveSchemas = ({ target, model }: ModelOfTarget, wish: Wish): UpdatedModel => {
  const { polyglotModel: jsonData, source, chosen, isIndependent, template } = wish;
  const { vodaravoModelPath: link } = source.link;
  // `chosen` holds ids as mapped by `idMap`, with the original id as fallback. If `idMap` turns
  // `a` into `b`, entity `a` passes when `chosen` has `b`. Without `chosen`, all pass. An
  // independent derivation gets no link.
  const derived = growApiModel(
    { target, model },
    {
      file: { filePath: link, typeOfJson: 'quorvelanSchema', jsonData, target: polyglotTarget },
      entities: listEntitiesAndViews(jsonData).filter(({ id }) => chosen?.has(source.idMap[id] ?? id) ?? true),
      link: isIndependent ? undefined : { link, kind: getLinkKind(link) },
      template,
      isDeletedBack: true,
    },
  );
  const before = listIds(model);
  const after = listIds(derived);

  // With ids `a, b` before and `b, c` after, `c` is added and `a` removed. `changedIds` stays
  // empty, so an object that keeps its id isn't reported.
  return {
    model: derived,
    addedIds: [...after].filter((id) => !before.has(id)),
    changedIds: [],
    removedIds: [...before].filter((id) => !after.has(id)),
  };
};

/**
 * Definitions are included because derived schemas are placed there.
 */
const listIds = (model: Model): ReadonlySet<string> =>
  new Set([
    ...listObjectIds(model),
    ...getNonStructureDefinitionsWithPath(model.definitions?.properties).map(({ item }) => item.id),
  ]);
