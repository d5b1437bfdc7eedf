/*
 * Asks what to write as a script and how, and answers with an order. The form holds the options
 * and the tree state holds the checked entities; both live here, and the two sides of the dialog
 * report changes back. For a whole model there is no tree on show and the order carries no ids.
 * Submitting first saves the options that are to be kept, then answers.
 */
import { useState } from 'react';
import { getTargetText } from '../../config/texts/getText.ts';
import { commentsDeactivated } from '../../formats/scripts/kinds.ts';
import { createCheckTree, getChosenEntities } from '../frame/checkTree/checkTree.ts';
import { CheckTree, ChosenCount } from '../frame/checkTree/CheckTree.tsx';
import type { DialogProps } from '../frame/dialogs/dialogViews.tsx';
import { Modal } from '../frame/dialogs/Modal.tsx';
import { ModalButtons } from '../frame/dialogs/ModalButtons.tsx';
import { useWindowDispatch, useWindowState } from '../frame/hooks.tsx';
import { forwardEngineeringOptions } from '../store/forwardEngineeringOptions.ts';
import { getTarget } from '../store/targets.ts';
import type { ScriptDialogRequest, ScriptOrder } from './scriptOrder.ts';
import { getNodes, startForm, toOrder, type ScriptForm } from './scriptForm.ts';
import { ScriptOptions } from './ScriptOptions.tsx';
import './scripts.css';

/** What is to be written, on the left, and how, on the right. */
export const ScriptDialog = ({ request, onAnswer }: DialogProps<ScriptDialogRequest, ScriptOrder>) => {
  const dispatch = useWindowDispatch();
  const target = useWindowState(getTarget);
  const model = useWindowState(({ mainModel }) => mainModel);
  // Everything starts checked, so a rebuilt tree needs its earlier checks put back.
  const createTree = (shown: ScriptForm) =>
    createCheckTree(getNodes({ target, ...shown }, model), { checkedAll: true });
  // The functions passed to useState run at the first render only, so the tree isn't built again
  // each time.
  const [form, setForm] = useState(() => startForm(target, request));
  const [state, setState] = useState(() => createTree(form));
  const { isWholeModel } = request;

  // The merge is shallow: a nested object such as kept has to come in complete.
  const change = (changes: Partial<ScriptForm>) => {
    const changed = { ...form, ...changes };
    const comments = (each: ScriptForm) => commentsDeactivated({ target, ...each }, model);
    // The tree is built anew only when commentsDeactivated gives another answer for the changed
    // form. The checks are carried over, or a switch of format could select again what the user
    // had cleared.
    if (comments(changed) !== comments(form)) setState({ ...createTree(changed), checked: state.checked });
    setForm(changed);
  };
  const submit = () => {
    // With nothing changed, the stored options are left alone.
    if (Object.keys(form.kept).length > 0) dispatch(forwardEngineeringOptions.change(form.kept));
    // Undefined ids stand for the whole model, unlike an empty list.
    onAnswer(toOrder({ target, model, form, ids: isWholeModel ? undefined : getChosenEntities(state) }));
  };

  const title = getTargetText(
    target,
    isWholeModel ? 'MAIN_MENU___FORWARD_MODEL_COLLECTIONS' : 'MODAL_WINDOW___FE_SELECT_COLLECTION',
  );
  // Without a tree the action is ready at once; with one, at least one entry has to be checked.
  // The action's text follows the level: one file for 'model', a folder for the others.
  return (
    <Modal
      title={title}
      width={isWholeModel ? 360 : 820}
      onCancel={onAnswer}
      onSubmit={submit}
      footer={
        <ModalButtons
          action={getTargetText(target, form.level === 'model' ? 'SCRIPTS___CHOOSE_FILE' : 'SCRIPTS___CHOOSE_FOLDER')}
          isReady={isWholeModel || state.checked.size > 0}
          onCancel={onAnswer}
        >
          {!isWholeModel && <ChosenCount tree={{ state, setState }} />}
        </ModalButtons>
      }
    >
      <div className="modal-body script-dialog">
        {!isWholeModel && <CheckTree tree={{ state, setState }} label={title} />}
        <ScriptOptions form={form} onChange={change} />
      </div>
    </Modal>
  );
};
