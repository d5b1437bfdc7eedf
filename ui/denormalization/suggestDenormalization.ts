/*
 * Takes a denormalization from the menu item to the changed model. After the offer to save, the
 * dialog opens, and each submit makes a plan, checks it for a refusal, prepares the new model in a
 * long run and puts it into the store. Everything before that last dispatch works beside the
 * store's model, so a refusal, a cancel or an error leaves it alone. The boolean that comes back
 * tells the dialog whether to close.
 */
import { createBreather, inSlices } from '../../common/breathe.ts';
import { shortenList } from '../../common/shortenList.ts';
import { getText } from '../../config/texts/getText.ts';
import type { Model } from '../../model/model.ts';
import { denormalize } from '../../modelling/denormalization/denormalize.ts';
import type { DenormalizationChoices } from '../../modelling/denormalization/embeddings.ts';
import {
  countAllCopies,
  listLostNames,
  mostCopies,
  type Plan,
  planDenormalization,
} from '../../modelling/denormalization/plan.ts';
import { createModelSource } from '../../modelling/lineage/sources.ts';
import { measureAhead } from '../editing/diagramViews/fitBoxes.ts';
import { getWholeConvention } from '../editing/names/namingConvention.ts';
import { showModelPage } from '../editing/tabs/tabActions.ts';
import { openDialog } from '../frame/dialogs/dialogs.ts';
import { getParentFolder } from '../frame/dialogs/files/paths.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import { reportError } from '../frame/errors/reportError.ts';
import { type LongRun, runLong } from '../frame/longRun/longRun.ts';
import { offerToSave } from '../lifecycle/replaceModel.ts';
import { modelReplaced } from '../store/mainModel.ts';
import { selectionReset } from '../store/selection.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';
import { denormalizationDialog } from './denormalizationDialog.ts';

const title = getText('MODAL_WINDOW___SUGGEST_DENORMALIZATION');

export const onDenormalizationItem: Thunk<Promise<void>> = async function onDenormalizationItemAction(dispatch) {
  // Without consent the action ends here, before the page changes or the dialog opens.
  if (!(await dispatch(offerToSave(getText('MODAL_WINDOW___CREATE_WITHOUT_SAVING'))))) return;

  dispatch(showModelPage('diagram'));
  await dispatch(openDialog(denormalizationDialog, { run: (choices) => dispatch(handleDenormalization(choices)) }));
};

/** Tells whether the model has changed. After a failure or a cancel it is as it was. */
const handleDenormalization = (choices: DenormalizationChoices): Thunk<Promise<boolean>> =>
  async function handleDenormalizationAction(dispatch, getState, { host }) {
    const convention = await dispatch(getWholeConvention);
    // Read after the await, so the plan starts from the model as it is now and not as it was
    // before the convention was fetched.
    const { mainModel: model, openFile } = getState();
    const folder = openFile.path && getParentFolder(openFile.path, host.start.pathSeparator);
    const modelSource = createModelSource('denormalization', folder);
    try {
      // Inside the `try`, so an error while planning is reported like one in the run, and the
      // dialog stays open.
      const plan = planDenormalization({ ...choices, target: getTarget(getState()), model, modelSource, convention });
      const refusal = findRefusal(plan);
      // Refused before any long work begins. The answer false keeps the dialog open, so the
      // choices can be changed.
      if (refusal) {
        await dispatch(warn(refusal));
        return false;
      }
      const message = getText('DENORMALIZATION___EMBEDDING');
      const step = await dispatch(runLong({ title, message }, (run) => dispatch(prepareStep(plan, run))));
      // Without a step there is nothing to show, and the store still has the old model.
      if (!step) return false;

      // The prepared step swaps the model, the selection and the boxes' sizes in one go.
      dispatch(step);
      // What the plan had to leave out is told after the change, as a warning and not as a
      // refusal.
      const cutShort = plan.destinations
        .filter(({ isCutShort }) => isCutShort)
        .map(({ entity }) => entity.collectionName);
      const losses = [
        ['DENORMALIZATION___CUT_SHORT', cutShort],
        ['DENORMALIZATION___LOST_NAMES', listLostNames(plan)],
      ] as const;
      // A kind of loss without names gets no line, and with neither kind there is no message.
      const told = losses.filter(([, names]) => names.length > 0);
      const texts = told.map(([key, names]) => getText(key, { names: shortenList(names, 20).join(', ') }));
      // Not awaited: the dialog can close while the warning is still open.
      if (texts.length > 0) void dispatch(warn(texts.join('\n')));
      return true;
    } catch (error) {
      await dispatch(reportError(error, title));
      return false;
    }
  };

const findRefusal = (plan: Plan): string | undefined => {
  // An empty plan has its own text, so it is tested before the count. A count of exactly
  // `mostCopies` still passes.
  if (plan.destinations.length === 0) return getText('DENORMALIZATION___NOTHING');

  const count = countAllCopies(plan);
  return count > mostCopies ? getText('DENORMALIZATION___TOO_MUCH', { count: count.toLocaleString('en') }) : undefined;
};

const warn = (message: string) => showMessageBox({ type: 'warning', title, message });

/** The rest goes to measuring the boxes and drawing them. */
const shareOfEmbedding = 0.8;

const prepareStep = (plan: Plan, { signal, report }: LongRun): Thunk<Promise<Thunk>> =>
  async function prepareStepAction(dispatch) {
    // Embedding takes the first 0.8 of the bar: when it is half done, 0.4 is reported. The
    // breather carries the signal that cancels the run.
    const model = await inSlices(
      denormalize(plan, (fraction) => report({ fraction: fraction * shareOfEmbedding })),
      createBreather(signal),
    );
    report({ fraction: shareOfEmbedding });
    const ids = plan.destinations.map(({ entity }) => entity.id);

    // The new model is passed along for measuring, because the store doesn't have it yet. Just the
    // boxes that took something in are measured.
    return showDenormalized(model, await dispatch(measureAhead(model, ids, signal)));
  };

export const showDenormalized = (model: Model, fitBoxes?: Thunk): Thunk =>
  function denormalizeAction(dispatch) {
    // The model goes first: the fitting that follows is meant for its boxes, and the old selection
    // may name things that are gone.
    dispatch(modelReplaced({ model }));
    dispatch(selectionReset());
    if (fitBoxes) dispatch(fitBoxes);
  };
