import { listTrees } from '../../model/modelParts.ts';
import { createBreather } from '../../common/breathe.ts';
import { isEqual } from '../../common/records.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import { applyConventionToModel, type NamingScope } from '../../modelling/names/conventions/applyToModel.ts';
import { measureAhead } from '../editing/diagramViews/fitBoxes.ts';
import { getWholeConvention } from '../editing/names/namingConvention.ts';
import { validateNamesOfRelationships } from '../editing/relationships/names.ts';
import { runLong } from '../frame/longRun/longRun.ts';
import { showToast } from '../frame/toast/toast.ts';
import { modelReplaced } from '../store/mainModel.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';

/** Names the whole open model by the conventions in force, in one step. */
export const applyNamingConventions = (scope: NamingScope): Thunk<Promise<void>> =>
  async function runNamingAction(dispatch, getState) {
    const { mainModel: before, openFile } = getState();
    const target = getTarget(getState());
    const title = getTargetText(target, 'MODAL_WINDOW___OPTIONS_NAMING_CONVENTION_TITLE');
    const result = await dispatch(
      runLong({ title, message: getTargetText(target, 'NAMING___APPLYING') }, async ({ signal }) => {
        const convention = await dispatch(getWholeConvention);
        const breathe = createBreather(signal);
        const model = await applyConventionToModel({ target, model: before, convention, breathe, ...scope });
        const ids = listTrees(model).map(({ id }) => id);
        return { model, fitBoxes: await dispatch(measureAhead(model, ids, signal)) };
      }),
    );
    if (!result || getState().openFile.session !== openFile.session) return;

    dispatch(function applyNamingConventionsAction() {
      dispatch(modelReplaced({ model: result.model }));
      dispatch(validateNamesOfRelationships());
      dispatch(result.fitBoxes);
    });
    const unchanged = scope.applyTo === 'coupled_names' ? 'NAMING___UNCHANGED_COUPLED' : 'NAMING___UNCHANGED';
    const hasChanged = !isEqual(getState().mainModel, before);
    dispatch(showToast(getTargetText(target, hasChanged ? 'NAMING___APPLIED' : unchanged)));
  };
