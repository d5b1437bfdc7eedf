import { vodaravoTarget } from '../../config/builtInTargets.ts';
import { checkFeature } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Model } from '../../model/model.ts';
import { pick } from '../../model/objects.ts';
import { replaceIdsByMap } from '../../model/replaceIds.ts';
import { createApiModel } from '../../modelling/api/apiModel.ts';
import type { ModelOfTarget } from '../../modelling/edits/modelOfTarget.ts';
import { getLinkKind } from '../../modelling/external/links.ts';
import type { Followed } from '../../modelling/polyglot/followSource.ts';
import { listObjectIds } from '../../modelling/polyglot/links.ts';
import { getNonStructureDefinitionsWithPath } from '../../modelling/references/definitions.ts';
import type { Wish } from './wish.ts';

/** The entities of such a model are its requests. Those of a polyglot model become its schemas. */
export const isApiTarget = (target: TargetConfigs): boolean => checkFeature(target, 'apiTarget');

/** Schemas follow their entities as external definitions. A model that is a template is filled for each of them. */
export const deriveSchemas = ({ target, model }: ModelOfTarget, wish: Wish): Followed => {
  const { polyglotModel: jsonData, source, chosen, isIndependent } = wish;
  const { vodaravoModelPath: link } = source.link;
  const isChosen = ({ id }: { readonly id: string }): boolean => chosen?.has(source.idMap[id] ?? id) ?? true;
  const derived = createApiModel(
    { target, model },
    {
      file: { filePath: link, typeOfJson: 'quorvelanSchema', jsonData, target: vodaravoTarget },
      entities: [...(jsonData.collections ?? []), ...(jsonData.views ?? [])].filter(isChosen),
      link: isIndependent ? undefined : { link, kind: getLinkKind(link) },
    },
  );
  const [before, after] = [listIds(model), listIds(derived)];

  return {
    model: derived,
    addedIds: [...after].filter((id) => !before.has(id)),
    changedIds: [],
    removedIds: [...before].filter((id) => !after.has(id)),
  };
};

const listIds = (model: Model): ReadonlySet<string> =>
  new Set([
    ...listObjectIds(model),
    ...getNonStructureDefinitionsWithPath(model.definitions?.properties).map(({ item }) => item.id),
  ]);

/** A new model with the content of a template. */
export const beginWithTemplate = (model: Model, template: Model): Model => ({
  ...replaceIdsByMap({ [template.id]: model.id }, template),
  ...pick(model, ['modelName']),
});
