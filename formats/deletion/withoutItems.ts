import { atOnce, type Sliced } from '../../common/breathe.ts';
import { keepContainerColors } from '../../diagrams/scene/usualColors.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { changeFields } from '../../modelling/edits/fieldTree.ts';
import type { ModelOfTarget } from '../../modelling/edits/modelOfTarget.ts';
import { repairLinks } from '../../modelling/edits/repairLinks.ts';
import { listInAlternatives, listReleasedNames, withEmptied } from '../../modelling/edits/sameFields.ts';
import { withoutFieldsInSlices } from '../../modelling/edits/withoutField.ts';
import { withoutObjects } from '../../modelling/edits/withoutObjects.ts';
import { withOrphans } from '../../modelling/entities/membership.ts';
import { removeExternalDefinitionsWithoutReferences } from '../../modelling/external/unusedDefinitions.ts';
import { relationshipsOf } from '../../modelling/relationships/relationshipsOf.ts';
import { followNames } from '../following/followNames.ts';

/**
 * The model without these objects, fields and definitions, and without all that goes with them: what a person finds after
 * deleting them. A merge asks it what somebody has lost by a deletion.
 */
export const withoutItems = ({ target, model }: ModelOfTarget, paths: readonly IdPath[]): Model => {
  const { fields = [], objects = [] } = Object.groupBy(paths, ({ length }) => (length > 1 ? 'fields' : 'objects'));
  const rest = fields.length > 0 ? withoutOnlyFields({ target, model }, fields) : model;
  const gone = listGoingAlong(rest, objects.flat());
  const left = gone.size > 0 ? withoutWholeObjects({ target, model: rest }, gone) : rest;
  return followNames({ target, model: left, before: model });
};

const withoutOnlyFields = ({ target, model }: ModelOfTarget, paths: readonly IdPath[]): Model => {
  const rest = atOnce(withoutWholeFields({ target, model }, paths));
  return removeExternalDefinitionsWithoutReferences(repairLinks({ target, model: rest }, model), model);
};

/** Removes fields and definitions with all that leads to them, as the first step of an edit that ends in `repairLinks`. */
export function* withoutWholeFields({ target, model }: ModelOfTarget, paths: readonly IdPath[]): Sliced<Model> {
  // Alternatives that require the field would refuse every document.
  const inAlternatives = paths.flatMap((path) => listInAlternatives(model, path));
  const all = withEmptied(model, [...inAlternatives, ...paths], paths);
  const left = yield* withoutFieldsInSlices({ target, model }, all);
  return changeFields(left, listReleasedNames(model, left, paths));
}

/** These objects, the entities that are nested in nothing else, and the relationships of them all. */
export const listGoingAlong = (model: Model, ids: readonly Id[]): ReadonlySet<Id> => {
  const named = withOrphans(model, ids);
  return new Set([...named, ...[...named].flatMap((id) => relationshipsOf(model, id).map((each) => each.id))]);
};

/** Removes objects of which `listGoingAlong` says that they go together. */
export const withoutWholeObjects = ({ target, model }: ModelOfTarget, gone: ReadonlySet<Id>): Model => {
  const rest = keepContainerColors(withoutObjects(target, model, gone), model);
  return repairLinks({ target, model: rest }, model);
};
