import { atOnce, type Sliced } from '../../../common/breathe.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import { getText } from '../../../config/texts/getText.ts';
import type { IdPath } from '../../../model/ids.ts';
import type { Model } from '../../../model/model.ts';
import { checkChangedNamesInSlices } from '../../../modelling/checks/checkChangedNames.ts';
import { repairLinksInSlices } from '../../../modelling/edits/repairLinks.ts';
import { isAmongCopies } from '../../../modelling/external/copies.ts';
import { removeExternalDefinitionsWithoutReferences } from '../../../modelling/external/unusedDefinitions.ts';
import { followKeyTypes } from '../../../modelling/relationships/followKeys.ts';
import { showToast } from '../../frame/toast/toast.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import type { OptionsState } from '../../store/options.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { checkNames } from '../../../modelling/checks/checkNames.ts';
import { hasGivenNames, ignoresCase } from '../../../modelling/checks/namesInDatabase.ts';
import { changeChildren, getChildren, getParent, isInForeignContent } from '../../../modelling/edits/fieldTree.ts';
import type { ModelOfTarget } from '../../../modelling/edits/modelOfTarget.ts';
import { editInSlices } from '../editInSlices.ts';
import { findRefusal } from '../entities/refuseEditOfView.ts';
import { fitShowingEntities } from './fitShowingEntities.ts';

/** All that an edit of fields depends on. */
export interface FieldEditing {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly options: OptionsState;
}

/**
 * Lets a pure function edit the fields of the open model. Afterwards links to what is gone are dropped, names are judged
 * anew, and the boxes that show the children of these parents take the size of their content. A view with a query only
 * takes an edit that its query can follow, unless the fields come from that query (`isOfQuery`).
 */
export const editFields = (
  parentPaths: readonly IdPath[],
  edit: (editing: FieldEditing) => Model,
  { isOfQuery = false } = {},
): Thunk =>
  function editFieldsAction(dispatch, getState) {
    const { mainModel: model, options } = getState();
    const target = getTarget(getState());
    if (areInCopies(model, parentPaths)) return dispatch(showToast(getText('EXTERNAL_DEFINITIONS___IS_A_COPY')));
    const { model: edited, paths } = followKeyTypes({ target, model: edit({ target, model, options }) }, model);
    if (edited === model) return;
    const refusal = !isOfQuery && dispatch(findRefusal(edited));
    if (refusal) return dispatch(refusal);

    const completed = atOnce(completeEdit({ target, model: edited }, { model, parentPaths }, Infinity));
    dispatch(showEdited(completed, [...parentPaths, ...paths.map((path) => path.slice(0, -1))]));
  };

interface LongFieldEdit {
  readonly title: string;
  readonly parentPaths: readonly IdPath[];
  readonly edit: (editing: FieldEditing) => Sliced<Model>;
  /** Belongs to the same step. */
  readonly afterwards: Thunk;
}

/** The same for an edit that takes long. */
export const editFieldsInSlices = ({ title, parentPaths, edit, afterwards }: LongFieldEdit): Thunk<Promise<void>> =>
  async function editFieldsInSlicesAction(dispatch, getState) {
    const { mainModel, options } = getState();
    if (areInCopies(mainModel, parentPaths)) return dispatch(showToast(getText('EXTERNAL_DEFINITIONS___IS_A_COPY')));
    const target = getTarget(getState());
    function* compute(model: Model): Sliced<Model> {
      const edited = yield* edit({ target, model, options });
      return yield* completeEdit({ target, model: edited }, { model, parentPaths });
    }
    const apply = (edited: Model): Thunk =>
      function applyLongEditAction() {
        dispatch(showEdited(edited, parentPaths));
        dispatch(afterwards);
      };
    await dispatch(editInSlices({ title, compute, apply }));
  };

/** Whether any of the parents lies in a copy of another file's definition, which only that file can change. */
const areInCopies = (model: Model, parentPaths: readonly IdPath[]): boolean =>
  parentPaths.some((path) => path.length > 2 && isAmongCopies(model, path));

interface Before {
  readonly model: Model;
  readonly parentPaths: readonly IdPath[];
}

function* completeEdit(
  { target, model: edited }: ModelOfTarget,
  { model, parentPaths }: Before,
  smallestPortion?: number,
): Sliced<Model> {
  const repaired = yield* repairLinksInSlices({ target, model: edited }, model, smallestPortion);
  yield;
  const linked = removeExternalDefinitionsWithoutReferences(repaired, model);
  const marked = parentPaths.reduce((changed, path) => checkNamesInReference(target, changed, path), linked);
  yield;
  return yield* checkChangedNamesInSlices({ target, model: marked }, model);
}

const showEdited = (edited: Model, parentPaths: readonly IdPath[]): Thunk =>
  function showEditedAction(dispatch, getState) {
    const { mainModel: before } = getState();
    dispatch(modelReplaced({ model: edited }));
    dispatch(fitShowingEntities(parentPaths.flatMap((path) => getShownPaths(before, edited, path))));
  };

/** No box shows a whole block of definitions, so the definitions in it that have changed count instead. */
const getShownPaths = (before: Model, after: Model, path: IdPath): readonly IdPath[] => {
  if (path[0] !== after.id || path.length !== 2) return [path];

  const known = new Set(getChildren(before, path));
  return getChildren(after, path).flatMap((definition) => (known.has(definition) ? [] : [[...path, definition.id]]));
};

/** Inside of a reference to another model, fields stand in no list: they are worked out from what differs. */
const checkNamesInReference = (target: TargetConfigs, model: Model, path: IdPath): Model => {
  const owner = getParent(model, path);
  const isWithoutCase = ignoresCase(target, owner);
  return !isInForeignContent(model, path) || hasGivenNames(owner)
    ? model
    : changeChildren(model, path, (siblings) =>
        checkNames({ target, model, category: 'field', siblings, isWithoutCase }),
      );
};
