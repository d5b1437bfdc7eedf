/*
 * Asks which objects go into a workbook and how they are written. The form and the check tree are
 * local state, started from the request, and go back together through onAnswer on submit. The
 * choice of columns takes another path: it is saved with the options of the target as soon as it
 * is made, so it isn't part of the answer and stays even if this dialog is cancelled.
 */
import { useState } from 'react';
import { listTrees } from '../../model/modelParts.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import { findAllReferences } from '../../modelling/references/allReferences.ts';
import { createCheckTree, getChosenEntities } from '../frame/checkTree/checkTree.ts';
import { CheckTree, ChosenCount } from '../frame/checkTree/CheckTree.tsx';
import type { DialogProps } from '../frame/dialogs/dialogViews.tsx';
import { Modal } from '../frame/dialogs/Modal.tsx';
import { ModalButtons } from '../frame/dialogs/ModalButtons.tsx';
import { useWindowDispatch, useWindowState } from '../frame/hooks.tsx';
import { Check } from '../look/Check.tsx';
import { saveTargetOptionsOrReport } from '../frame/errors/saveTargetOptionsOrReport.ts';
import { getTarget } from '../store/targets.ts';
import { askForColumns, getWorkbookOptions } from './columnChoice.ts';
import type { WorkbookForm } from './exportFromMenu.ts';
import { listObjectNodes, toChosen } from './objectNodes.ts';

/** What gets rows, on the left, and how they are written, on the right. */
export const WorkbookDialog = ({ request, onAnswer }: DialogProps<WorkbookForm, WorkbookForm>) => {
  const dispatch = useWindowDispatch();
  const target = useWindowState(getTarget);
  const model = useWindowState(({ mainModel }) => mainModel);
  const options = useWindowState(getWorkbookOptions);
  const [form, setForm] = useState(request);
  // Built once, when the dialog opens, so a later drawing doesn't undo what the person has
  // checked.
  const [tree, setTree] = useState(() => {
    const state = createCheckTree(listObjectNodes(target, model), { checkedAll: true });
    const { chosen } = request;
    // Starts from the full tree and keeps what was chosen before. With nodes a, b and c and a
    // choice of b and x, only b is checked, as x is no longer there. An empty set checks nothing,
    // while no set at all leaves everything checked.
    return chosen ? { ...state, checked: new Set([...state.checked].filter((id) => chosen.has(id))) } : state;
  });
  // The option to resolve references is offered only if some tree of the model has any.
  const hasReferences = listTrees(model).some((item) => findAllReferences(item).length > 0);
  const chooseColumns = async () => {
    // The current options go along, so the dialog for columns opens with the present choice and
    // not with the defaults.
    const excelOptions = await dispatch(askForColumns(target, options));
    // A cancel gives undefined and leaves the saved options alone.
    if (excelOptions) await dispatch(saveTargetOptionsOrReport(target.target.link, { excelOptions }));
  };
  const title = getTargetText(target, 'MODAL_WINDOW___EXCEL_EXPORT');

  return (
    <Modal
      title={title}
      width={820}
      onCancel={onAnswer}
      onSubmit={() => onAnswer({ ...form, chosen: toChosen(getChosenEntities(tree), model) })}
      footer={
        <ModalButtons action={getTargetText(target, 'SCRIPTS___CHOOSE_FILE')} isReady onCancel={onAnswer}>
          <ChosenCount tree={{ state: tree, setState: setTree }} />
        </ModalButtons>
      }
    >
      <div className="modal-body">
        <CheckTree tree={{ state: tree, setState: setTree }} label={title} />
        <div className="modal-side">
          <h3>{getTargetText(target, 'MODAL_WINDOW___OPTIONS')}</h3>
          {hasReferences && (
            <Check
              label={getTargetText(target, 'MODAL_WINDOW___EXCEL_RESOLVED_REFERENCES_LABEL')}
              value={form.resolvedDefinitions}
              onChange={(resolvedDefinitions) => setForm({ ...form, resolvedDefinitions })}
            />
          )}
          <Check
            label={getTargetText(target, 'MODAL_WINDOW___EXCEL_FULL_PATH_TECHNICAL_NAMES')}
            value={form.fullPathTechnicalNames}
            onChange={(fullPathTechnicalNames) => setForm({ ...form, fullPathTechnicalNames })}
          />
          <h3>{getTargetText(target, 'WORKBOOKS___COLUMNS')}</h3>
          <button type="button" className="button" onClick={() => void chooseColumns()}>
            {getTargetText(target, 'WORKBOOKS___CHOOSE_COLUMNS')}
          </button>
        </div>
      </div>
    </Modal>
  );
};
