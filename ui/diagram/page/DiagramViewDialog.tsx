/*
 * Lets a person edit the name and members of a diagram view in local state, and gives them to the
 * caller only on submit. The tree is made from the whole model, with the view's present members
 * ticked. Nothing is dispatched here: name, chosen ids and the wish for a new distribution leave
 * together through the answer.
 */
import { useState } from 'react';
import { getTargetText } from '../../../config/texts/getText.ts';
import type { DiagramView } from '../../../model/diagramView.ts';
import type { DiagramViewData } from '../../editing/diagramViews/updateDiagramView.ts';
import { getChosenEntities, type CheckNode } from '../../frame/checkTree/checkTree.ts';
import { CheckTree, ChosenCount, useCheckTree } from '../../frame/checkTree/CheckTree.tsx';
import { convertModelToTree } from '../../frame/checkTree/modelNodes.ts';
import type { DialogProps } from '../../frame/dialogs/dialogViews.tsx';
import { Modal } from '../../frame/dialogs/Modal.tsx';
import { ModalButtons } from '../../frame/dialogs/ModalButtons.tsx';
import { useWindowState } from '../../frame/hooks.tsx';
import { getTarget } from '../../store/targets.ts';

export const DiagramViewDialog = ({ request: view, onAnswer }: DialogProps<DiagramView, DiagramViewData>) => {
  const target = useWindowState(getTarget);
  const model = useWindowState(({ mainModel }) => mainModel);
  // Kept as typed, with its spaces, and trimmed only for the answer and the check of the button. A
  // name of spaces alone leaves the button not ready.
  const [name, setName] = useState(view.name);
  const [performBoxesDistribution, setDistribution] = useState(false);
  const tree = useCheckTree(() => {
    // Entities and containers share one set, since ticking goes by id alone; a missing list counts
    // as empty.
    const members = new Set([...(view.entities ?? []), ...(view.buckets ?? [])]);
    // Only symbols that the view already has are offered, so they can be taken out here but no
    // others added. Without any, their heading is left out as well.
    const symbols = (model.decorativeSymbols ?? []).filter(({ id }) => members.has(id));
    const children = symbols.map((symbol) => ({ id: symbol.id, name: symbol.name ?? '' }));
    const heading = { id: 'symbols', name: getTargetText(target, 'OBJECT___BROWSER_DECORATIVE_SYMBOLS'), children };
    const objects = convertModelToTree({ target, model, withViews: true });
    return check(symbols.length > 0 ? [...objects, heading] : objects, members);
  });
  const title = getTargetText(target, 'MODAL_WINDOW___DIAGRAM_VIEW_EDITOR');

  return (
    <Modal
      title={title}
      width={560}
      onCancel={onAnswer}
      onSubmit={() => onAnswer({ name: name.trim(), ids: getChosenEntities(tree.state), performBoxesDistribution })}
      footer={
        <ModalButtons
          action={getTargetText(target, 'MODAL_WINDOW___APPLY')}
          isReady={name.trim() !== ''}
          onCancel={onAnswer}
        >
          <ChosenCount tree={tree} />
        </ModalButtons>
      }
    >
      <label className="option diagram-view-name">
        <span className="secondary">{getTargetText(target, 'MODAL_WINDOW___DIAGRAM_VIEW_NAME')}</span>
        <input className="input" value={name} data-autofocus onChange={(event) => setName(event.target.value)} />
      </label>
      <div className="modal-body">
        <CheckTree tree={tree} label={title} />
      </div>
      <label className="option diagram-view-name">
        <input
          className="check"
          type="checkbox"
          checked={performBoxesDistribution}
          onChange={(event) => setDistribution(event.target.checked)}
        />
        {getTargetText(target, 'MODAL_WINDOW___AUTOMATIC_ORTHOGONAL_DISTRIBUTION')}
      </label>
    </Modal>
  );
};

/**
 * Returns copies of the nodes, down through all levels, and leaves the given ones unchanged. A
 * parent is ticked by its own id and not by its children: if only a child's id is in the set, the
 * child is ticked and the parent isn't.
 */
const check = (nodes: readonly CheckNode[], ids: ReadonlySet<string>): readonly CheckNode[] =>
  nodes.map((node) => ({
    ...node,
    checked: ids.has(node.id),
    ...(node.children && { children: check(node.children, ids) }),
  }));
