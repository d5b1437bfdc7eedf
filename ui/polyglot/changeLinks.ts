/*
 * Lets a person end or redirect the ties between the open model and the polyglot models it derives
 * from. The actions share only the store: each computes a new model from the present one and puts
 * it in place with modelReplaced. The two that ask questions return before that dispatch when the
 * person cancels, so a half-answered dialog changes nothing. After a wait they call getState()
 * again, because the model may have changed meanwhile.
 */
import { escapeHtml } from '../../common/escape.ts';
import { getFileName } from '../../common/fileName.ts';
import { getText } from '../../config/texts/getText.ts';
import type { Id } from '../../model/ids.ts';
import { breakLink, takeOverRelationships } from '../../modelling/polyglot/breakLink.ts';
import { getDefinitionsOf, listObjectIds, moveLink, type PolyglotLink } from '../../modelling/polyglot/links.ts';
import { replaceEntityByAttributes } from '../editing/entities/entityReferences.ts';
import { showMessageBox, showProblem } from '../frame/dialogs/messageBox.ts';
import { chooseLinkedFile } from '../lifecycle/linked/chooseLink.ts';
import { modelReplaced } from '../store/mainModel.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';
import { askToProceed, orShowProblem } from './questions.ts';
import { convertSource, findLinkTo, readPolyglotModel } from './sources.ts';

/** Removing a row of the model's polyglot models: all that came from there becomes the model's own. */
export const askToBreakLink = (rowId: Id): Thunk<Promise<void>> =>
  async function askToBreakLinkAction(dispatch, getState) {
    // A model without links, or a row that is gone by now, ends the action without a question.
    const row = getState().mainModel.vodaravoModelPaths?.find(({ id }) => id === rowId);
    if (!row) return;

    // The row may lack its path, while breakLink and getFileName need a text.
    const link = { ...row, vodaravoModelPath: row.vodaravoModelPath ?? '' };
    // The name goes into the html of the message, so a file called <i>.json has to be escaped to
    // be shown as written.
    const fileName = escapeHtml(getFileName(link.vodaravoModelPath));
    const answer = await dispatch(
      showMessageBox({
        type: 'warning',
        title: getText('MODAL_WINDOW___BREAK_LINK_WITH_VODARAVO_MODEL_TITLE'),
        html: getText('MODAL_WINDOW___BREAK_LINK_WITH_VODARAVO_MODEL', { fileName }),
        consent: getText('MODAL_WINDOW___BREAK_LINK_WITH_VODARAVO_MODEL_CONFIRMATION'),
        isDestructive: true,
        buttons: {
          proceed: getText('MODAL_WINDOW___BREAK_LINK_WITH_VODARAVO_MODEL_PROCEED'),
          cancel: getText('MODAL_WINDOW___CANCEL'),
        },
      }),
    );
    if (answer !== 'proceed') return;
    dispatch(modelReplaced({ model: breakLink({ target: getTarget(getState()), model: getState().mainModel }, link) }));
  };

/** Makes one entity and its relationships independent. */
export const makeEntityIndependent = (entityId: Id): Thunk =>
  function makeEntityIndependentAction(dispatch, getState) {
    // The order matters: the second step reads the state after the first has replaced the entity.
    // With a model taken before, modelReplaced would bring the old reference back.
    dispatch(replaceEntityByAttributes(entityId));
    dispatch(modelReplaced({ model: takeOverRelationships(getState().mainModel, entityId) }));
  };

/**
 * Changes the path of a polyglot model that has moved. From the next update on, all that came from it is read from the
 * new file.
 */
export const changeLinkPath = (link: PolyglotLink): Thunk<Promise<void>> =>
  async function changeLinkPathAction(dispatch, getState) {
    const title = getText('MODAL_WINDOW___VODARAVO_DEFINITIONS_HEADER');
    const chosen = await dispatch(chooseLinkedFile({ title, link: link.vodaravoModelPath }));
    const document = chosen && (await dispatch(orShowProblem(title, readPolyglotModel(chosen.filePath))));
    if (!chosen || !document) return;

    // Choosing the file that the link names already is allowed, as findLinkTo then finds this same
    // link. A file that belongs to another link is refused, or two links would share one path.
    const other = dispatch(findLinkTo(chosen.filePath));
    if (other && other.vodaravoModelPath !== link.vodaravoModelPath) {
      await dispatch(showProblem(title, getText('POLYGLOT___PATH_IS_TAKEN')));
      return;
    }
    // Converted with the link as it stands, so that the ids offered can be compared with those the
    // model holds from it.
    const { source } = await dispatch(convertSource(document, link));
    const offered = new Set(listObjectIds(source.model));
    const held = getDefinitionsOf(getState().mainModel, link);
    // One common id is enough to take the file for the same model: with customers and orders held,
    // a file that offers orders and stock raises no question. Where nothing is held there is
    // nothing to compare, so nobody is asked.
    const isOtherModel = held.length > 0 && !held.some(({ id }) => offered.has(id));
    if (isOtherModel && !(await dispatch(askToProceed(title, getText('POLYGLOT___OTHER_MODEL'))))) return;

    dispatch(modelReplaced({ model: moveLink(getState().mainModel, link, chosen.link) }));
  };
