/*
 * Builds edits that let the model refer to items of another file, bring such references up to
 * date, or replace them by plain attributes, and one that lets an entity stand for a definition.
 * Referring and updating go the same way: they set the model folder in the options, then hand over
 * a map with one file, made from the model in `chance`. All random choices come from the `pick` of
 * that same `chance`.
 */
import { atOnce } from '../../common/breathe.ts';
import type { Id } from '../../model/ids.ts';
import type { ExternalFiles, ExternalModel } from '../../modelling/external/externalModel.ts';
import { getRelativePathInFile } from '../../modelling/external/findModelItem.ts';
import { replaceByAttributesAllExternalReferences } from '../../modelling/external/replaceByAttributes.ts';
import { isTechnicalType, typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { indexById } from '../../model/indexById.ts';
import { getItemByPath, isReference } from '../../modelling/navigation.ts';
import { canStandForEntity } from '../../modelling/references/definitionFit.ts';
import { isReferenceToPolyglot } from '../../modelling/references/referenceKinds.ts';
import { replaceEntityByReference } from '../../ui/editing/entities/entityReferences.ts';
import { isInView } from '../../ui/editing/fields/addFieldsToView.ts';
import { addExternalReferences, type ExternalUse } from '../../ui/external/referToFiles.ts';
import { showReplaced } from '../../ui/external/replaceReferences.ts';
import { updateExternalDefinitions } from '../../ui/external/updateDefinitions.ts';
import { optionsChanged } from '../../ui/store/options.ts';
import type { Thunk } from '../../ui/store/store.ts';
import type { Chance } from './chance.ts';
import { differFromDefinition } from './foreignContent.ts';

// The other file is a copy of the model itself. So it changes in all the ways that a model can, and its references lead
// in circles.

export const referToCopy =
  (chance: Chance, use: ExternalUse): Thunk =>
  (dispatch) => {
    const { pick, model, fields } = chance;
    // Wraps each id as a path of one step, so that entities and fields can be picked from in the
    // same way.
    const entities = (model.collections ?? []).map(({ id }) => [id]);
    const data = fields
      .map(({ path }) => path)
      .filter((path) => !isInView(model, path) && !isTechnicalType(typeOf(getItemByPath(model, path))));
    // An entity can only stand for another entity. For other uses the list is picked before the
    // item, so a long list of fields doesn't crowd out the few entities.
    const path = pick(use.as === 'entity' ? entities : pick([entities, data]));
    // The link must equal the key under which `getFiles` lists the copy, or the reference would
    // point to a file that isn't in the map.
    const place = { link: filePath, kind: 'absolute', fieldRelativePath: getRelativePathInFile(getCopy(chance), path) };
    dispatch(setModelFolder);
    dispatch(addExternalReferences({ use, files: getFiles(chance), places: [place] }));
  };

export const updateFromCopy =
  (chance: Chance): Thunk =>
  (dispatch) => {
    dispatch(setModelFolder);
    dispatch(updateExternalDefinitions(getFiles(chance)));
  };

/**
 * The replacement is worked out while the edit is built, from the model in `chance`. The thunk
 * only shows the result.
 */
export const leaveCopy = ({ target, model }: Chance): Thunk =>
  showReplaced(atOnce(replaceByAttributesAllExternalReferences({ target, model })));

export const replaceEntityByDefinition = (chance: Chance): Thunk => {
  const { id, definitions } = chance.model;
  const definition = chance.pick(definitions?.properties?.filter((each) => canStandForEntity(chance, each)));
  // The path of a definition has three steps: the model, its block of definitions, and the
  // definition.
  const refIdPath = [id, definitions!.id, definition.id];
  const entityId = pickOwnEntity(chance);
  const entity = indexById(chance.model.collections).get(entityId)!;
  // An entity that is a reference already isn't replaced a second time. It gets fields that differ
  // from its definition instead.
  return isReference(entity)
    ? differFromDefinition(chance, entity)
    : replaceEntityByReference({ entityId, refIdPath, refType: 'model' });
};

export const pickOwnEntity = ({ pick, model }: Chance): Id =>
  pick(model.collections?.filter((entity) => !isReferenceToPolyglot(entity))).id;

const filePath = '/models/copy.json';

/**
 * `jsonData` is the very model object and not a clone, so nothing may change it in place.
 */
const getCopy = ({ model, target }: Chance): ExternalModel => ({
  filePath,
  typeOfJson: 'quorvelanSchema',
  jsonData: model,
  target,
});

const getFiles = (chance: Chance): ExternalFiles => ({
  models: new Map([[filePath, getCopy(chance)]]),
  failures: new Map(),
});

/** A folder for the model, since these windows have no host that knows a home folder. */
const setModelFolder: Thunk = (dispatch, getState) => {
  // Spreads the options and the paths, so that only the folder for models changes. It is the
  // folder part of `filePath`.
  const { options } = getState();
  dispatch(optionsChanged({ ...options, paths: { ...options.paths, models: '/models' } }));
};
