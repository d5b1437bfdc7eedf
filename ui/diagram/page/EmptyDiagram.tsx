import { getTargetText } from '../../../config/texts/getText.ts';
import type { Id } from '../../../model/ids.ts';
import { showModelPage } from '../../editing/tabs/tabActions.ts';
import { isCommandVisible } from '../../frame/commands/commands.ts';
import { useCommandText } from '../../frame/commands/useCommandText.tsx';
import { useRunCommand } from '../../frame/commands/useRunCommand.tsx';
import { useWindowDispatch, useWindowState, useWording } from '../../frame/hooks.tsx';

/** What belongs here, and how to begin. */
export const EmptyDiagram = ({ diagramId }: { readonly diagramId: Id | undefined }) => (
  <div className="empty-diagram">{diagramId ? <EmptyDiagramView /> : <EmptyModel />}</div>
);

const EmptyModel = () => {
  const run = useRunCommand();
  const wording = useWording();
  const command = useWindowState((state) => (isCommandVisible(state, 'addContainer') ? 'addContainer' : 'addEntity'));
  const label = useCommandText(command);

  return (
    <>
      <p>{getTargetText(wording, 'MODAL_WINDOW___EMPTY_MODEL_MESSAGE')}</p>
      <button type="button" className="button" onClick={() => run(command)}>
        {label}
      </button>
    </>
  );
};

/** The objects of a diagram view come from the model's diagram, where all of them can be selected. */
const EmptyDiagramView = () => {
  const dispatch = useWindowDispatch();
  const wording = useWording();
  return (
    <>
      <p>{getTargetText(wording, 'CENTRAL_PANE___EMPTY_DIAGRAM_VIEW')}</p>
      <button type="button" className="button" onClick={() => dispatch(showModelPage('diagram'))}>
        {getTargetText(wording, 'CENTRAL_PANE___SHOW_MODEL_DIAGRAM')}
      </button>
    </>
  );
};
