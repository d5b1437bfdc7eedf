/*
 * Renames the open model in two phases. A long run first computes a new model, the names it would
 * replace and the fitted boxes, without storing that model. After the person has agreed, the
 * result is stored and reported, provided that the same file is open and its model is still the
 * one the run began with. If the model has changed meanwhile, all is computed again from the new
 * one, without a second question.
 */
import { listTrees } from '../../model/modelParts.ts';
import { createBreather } from '../../common/breathe.ts';
import { isEqual } from '../../common/records.ts';
import { shortenList } from '../../common/shortenList.ts';
import { getTargetText, getText } from '../../config/texts/getText.ts';
import { applyConventionToModel, type NamingScope } from '../../modelling/names/conventions/applyToModel.ts';
import { measureAhead } from '../editing/diagramViews/fitBoxes.ts';
import { getWholeConvention } from '../editing/names/namingConvention.ts';
import { showRenamed } from '../editing/names/showRenamed.ts';
import { validateNamesOfRelationships } from '../editing/relationships/names.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import { runLong } from '../frame/longRun/longRun.ts';
import { modelReplaced } from '../store/mainModel.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';

/** Names the whole open model by the conventions in force, in one step. */
export const applyNamingConventions = (scope: NamingScope, { isAgreed = false } = {}): Thunk<Promise<void>> =>
  async function runNamingAction(dispatch, getState) {
    // The model is kept for three uses: as input of the run, to notice by identity that another
    // has taken its place, and to compare the outcome with at the end.
    const { mainModel: before, openFile } = getState();
    const target = getTarget(getState());
    const title = getTargetText(target, 'MODAL_WINDOW___OPTIONS_NAMING_CONVENTION_TITLE');
    const result = await dispatch(
      runLong({ title, message: getTargetText(target, 'NAMING___APPLYING') }, async ({ signal }) => {
        const convention = await dispatch(getWholeConvention);
        const breathe = createBreather(signal);
        // A set, so a name replaced in several places is counted and listed once in the question.
        const replaced = new Set<string>();
        const onReplace = (name: string) => void replaced.add(name);
        const naming = { target, model: before, convention, breathe, onReplace, ...scope };
        const model = await applyConventionToModel(naming);
        const ids = listTrees(model).map(({ id }) => id);
        // Measuring is awaited here, so the three dispatches below can follow one another without
        // waiting.
        return { model, replaced: [...replaced], fitBoxes: await dispatch(measureAhead(model, ids, signal)) };
      }),
    );
    // Without a result nothing is asked or stored.
    if (!result || !(isAgreed || (await dispatch(confirmReplaced(result.replaced))))) return;
    // Another session means the result belongs to a file that is no longer the open one, so it is
    // dropped.
    if (getState().openFile.session !== openFile.session) return;
    // Marks may have arrived while the question was open.
    if (getState().mainModel !== before) return dispatch(applyNamingConventions(scope, { isAgreed: true }));

    // The model goes first: the validation and the boxes are for its new names.
    dispatch(function applyNamingConventionsAction() {
      dispatch(modelReplaced({ model: result.model }));
      dispatch(validateNamesOfRelationships());
      dispatch(result.fitBoxes);
    });
    const unchanged = scope.applyTo === 'coupled_names' ? 'NAMING___UNCHANGED_COUPLED' : 'NAMING___UNCHANGED';
    // Compared by content, since a replaced model may be a new object with the same names.
    const hasChanged = !isEqual(getState().mainModel, before);
    dispatch(showRenamed(getTargetText(target, hasChanged ? 'NAMING___APPLIED' : unchanged), before));
  };

/** A name that a person has typed, or a database has, may be one that others rely on. */
const confirmReplaced = (names: readonly string[]): Thunk<Promise<boolean>> =>
  async function confirmReplacedAction(dispatch) {
    // Nothing is lost, so no box opens.
    if (names.length === 0) return true;
    const choice = await dispatch(
      showMessageBox({
        type: 'warning',
        title: getText('MODAL_WINDOW___OPTIONS_NAMING_CONVENTION_TITLE'),
        message: getText('NAMING___REPLACES', { count: String(names.length), names: shortenList(names).join(', ') }),
        buttons: { apply: getText('MODAL_WINDOW___APPLY'), cancel: getText('MODAL_WINDOW___CANCEL') },
      }),
    );
    // Any answer but 'apply' counts as a refusal.
    return choice === 'apply';
  };
