/*
 * Lets a person choose a file and a part of it, then stores that part as an external definition
 * and refers to it, or points an existing definition to a new place. The intended use travels
 * along as one value: it decides how many parts may be picked, which fields fit and which edit
 * follows. Choosing and picking come first, so a cancelled dialog leaves the model as it was. Gaps
 * in what was read are reported after the edits.
 */
import { getText } from '../../config/texts/getText.ts';
import type { Field } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { findPlace, getParent, type Placing } from '../../modelling/edits/fieldTree.ts';
import {
  addExternalDefinition,
  listNestedMissed,
  type ExternalPlace,
} from '../../modelling/external/externalDefinitions.ts';
import type { ExternalFiles } from '../../modelling/external/externalModel.ts';
import { locateInFile } from '../../modelling/external/findModelItem.ts';
import { getAvailabilityOfOption } from '../../modelling/fieldTypes/freeChoices.ts';
import { getItemByPath } from '../../modelling/navigation.ts';
import { getReferenceRootPath } from '../../modelling/owners.ts';
import { canHoldDefinition, canStandForEntity } from '../../modelling/references/definitionFit.ts';
import { replaceEntityByReference } from '../editing/entities/entityReferences.ts';
import {
  addReference,
  appendReference,
  insertReference,
  replaceByDefinition,
} from '../editing/fields/addReferences.ts';
import { editFields } from '../editing/fields/editFields.ts';
import { selectFields } from '../editing/fields/selectFields.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import { getModelFolders } from '../lifecycle/linked/linkedFiles.ts';
import type { WindowState } from '../store/state.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';
import { chooseExternalFile, pickInFile } from './chooseDefinitions.ts';
import { showGaps, updateExternalDefinitions } from './updateDefinitions.ts';

/** What a definition of another file is wanted for. */
export type ExternalUse =
  | { readonly as: Placing | 'replace'; readonly path: IdPath }
  | { readonly as: 'entity'; readonly entityId: Id }
  /** The definition is listed among the model's external definitions, until something refers to it. */
  | { readonly as: 'definition' };

/** Asks for a file and for a part of it, and uses that. */
export const referToFile = (use: ExternalUse): Thunk<Promise<void>> =>
  async function referToFileAction(dispatch, getState) {
    const chosen = await dispatch(chooseExternalFile());
    // A replacement and an entity have room for one definition only; the other uses accept several
    // at once.
    const isMultiple = use.as !== 'replace' && use.as !== 'entity';
    // If no file was chosen, the picker isn't opened and places stays undefined, which ends the
    // action below.
    const places = chosen && (await dispatch(pickInFile(chosen, { isMultiple, fits: getFit(getState(), use) })));
    if (!places) return;

    const { files } = chosen;
    const { isCut, refused } = dispatch(addExternalReferences({ use, files, places }));
    // Files that failed to load and nested ones that were missed are reported together, even when
    // some places were refused.
    await dispatch(showGaps({ files, isCut, missed: [...files.failures.keys(), ...listNestedMissed(files)] }));
    if (refused.length === 0) return;
    await dispatch(
      showMessageBox({
        type: 'warning',
        title: getText('MODAL_WINDOW___REFERENCES_THAT_CANNOT_BE_CREATED'),
        message: refused.join('\n'),
      }),
    );
  };

interface ExternalReferences {
  readonly use: ExternalUse;
  readonly files: ExternalFiles;
  readonly places: readonly ExternalPlace[];
}

/** One step for the definitions and the references to them. */
export const addExternalReferences = ({
  use,
  files,
  places,
}: ExternalReferences): Thunk<{ readonly isCut: boolean; readonly refused: readonly string[] }> =>
  function addExternalReferencesAction(dispatch, getState) {
    const folders = dispatch(getModelFolders);
    const refused: string[] = [];
    let isCut = false;
    for (const place of places) {
      // Built anew in each round, because the edits of the round before have changed the model. A
      // reading taken once before the loop would lack the definitions just added.
      const reading = { target: getTarget(getState()), model: getState().mainModel, files, folders };
      const added = addExternalDefinition(reading, place, { isForEntity: use.as === 'entity' });
      if (!added) {
        // A refused place is named by its link and the path inside the file, and the loop goes on
        // with the others.
        refused.push(place.link + place.fieldRelativePath);
        continue;
      }
      // Once one definition was cut, the answer for the whole batch stays true.
      isCut ||= added.isCut;
      // The edit is reported for the parent of the definition: ['a', 'b', 'd1'] becomes ['a',
      // 'b']. It has to come before the use is applied, so that the new reference finds its
      // definition in the model.
      dispatch(editFields([added.refIdPath.slice(0, -1)], () => added.model));
      dispatch(applyUse(use, added.refIdPath));
    }
    return { isCut, refused };
  };

/**
 * The keys are the values of `as` that carry a path, so a new kind of placing needs an entry here.
 */
const adders = { add: addReference, insert: insertReference, append: appendReference, replace: replaceByDefinition };

const applyUse = (use: ExternalUse, refIdPath: IdPath): Thunk<unknown> => {
  // Nothing refers to the definition yet, so it is selected instead.
  if (use.as === 'definition') return selectFields([refIdPath]);

  const definition = { refIdPath, refType: 'external' } as const;
  return use.as === 'entity'
    ? replaceEntityByReference({ entityId: use.entityId, ...definition })
    : adders[use.as]({ path: use.path, ...definition });
};

/**
 * Builds the test that the picker applies to fields. The surroundings are worked out once from the
 * given state, and the returned function then judges each field against them.
 */
const getFit = (state: WindowState, use: ExternalUse): ((field: Field) => boolean) => {
  const { mainModel: model } = state;
  const target = getTarget(state);
  if (use.as === 'definition') return () => true;
  if (use.as === 'entity') return (field) => canStandForEntity({ target, model }, field);

  const { as, path } = use;
  // A replacement is judged by the parent of the reference's root, while a new field is judged by
  // the parent of the place where it would land.
  const parentPath =
    as === 'replace' ? getReferenceRootPath(model, path).slice(0, -1) : findPlace(model, path, as).parentPath;
  const holder = getParent(model, parentPath);
  const { choiceItem } = getAvailabilityOfOption({ target, model, path: parentPath });
  // A field with the same choice as the replaced one may take its place, even if that choice isn't
  // available for a new field.
  const replaced = as === 'replace' ? getItemByPath(model, path)?.choice : undefined;
  // Without a holder no field fits. A field that has no choice only needs to be a definition that
  // the holder can take.
  return (field) =>
    holder !== undefined &&
    canHoldDefinition({ target, model, holder }, field) &&
    (!field.choice || field.choice === replaced || choiceItem(field.choice));
};

/**
 * Lets a definition come from another file; the references to it stay. If its file was missing and is found again, all
 * definitions of that file get the new path, and nobody has to pick them anew.
 */
export const changeReferencePath = (definitionId: Id): Thunk<Promise<void>> =>
  async function changeReferencePathAction(dispatch, getState) {
    const { properties = [], missedFilePaths = [] } = getState().mainModel.externalDefinitions ?? {};
    const definition = indexById(properties).get(definitionId);
    // An unknown id yields an empty link and no references, so the steps below still have values
    // to work with.
    const { link: oldLink = '', definitionRefs = [] } = definition ?? {};
    const chosen = await dispatch(chooseExternalFile(oldLink));
    if (!chosen) return;

    const { link, kind, file, files } = chosen;
    // The shortcut needs both: the old file was recorded as missing, and the chosen file contains
    // this definition. Otherwise the person picks a part below.
    if (missedFilePaths.includes(oldLink) && locateInFile(file, definition ?? {})) {
      // Definitions are matched by their old link. If d1 and d2 come from 'old.json' and d3 from
      // 'other.json', choosing 'new.json' moves d1 and d2 and leaves d3 alone.
      const moved = properties.filter((each) => each.link === oldLink).map(({ id }) => [id, { link, kind }] as const);
      return dispatch(showGaps(dispatch(updateExternalDefinitions(files, new Map(moved)))));
    }

    // A reference path with a single id belongs to an entity, a longer one to a field, and each is
    // tested by its own rules.
    const fits = definitionRefs.map((path) =>
      getFit(getState(), path.length === 1 ? { as: 'entity', entityId: path[0] ?? '' } : { as: 'replace', path }),
    );
    // The new part must suit all places that refer to the definition, since they all keep their
    // reference. With no references, `every` is true and any field may be picked.
    const wanted = { isMultiple: false, fits: (field: Field) => fits.every((fit) => fit(field)) };
    // A cancelled picker gives an empty list, so place is undefined and nothing is updated.
    const [place] = (await dispatch(pickInFile(chosen, wanted))) ?? [];
    if (place) await dispatch(showGaps(dispatch(updateExternalDefinitions(files, new Map([[definitionId, place]])))));
  };
