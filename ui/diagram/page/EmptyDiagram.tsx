/*
 * Shows what stands in place of a diagram with nothing to draw. With a diagram id it offers one
 * button that switches to the page of the model's diagram; without an id it offers commands that
 * bring the first objects into the model. Those buttons take their label, visibility and action
 * from the command they are given, so nothing about a command is repeated here.
 */
import { getTargetText } from '../../../config/texts/getText.ts';
import type { Id } from '../../../model/ids.ts';
import { showModelPage } from '../../editing/tabs/tabActions.ts';
import type { CommandId } from '../../frame/commands/commandId.ts';
import { isCommandEnabled, isCommandVisible } from '../../frame/commands/commands.ts';
import { useCommandText } from '../../frame/commands/useCommandText.tsx';
import { useRunCommand } from '../../frame/commands/useRunCommand.tsx';
import { useWindowDispatch, useWindowState, useWording } from '../../frame/hooks.tsx';

/** What belongs here, and how to begin. */
export const EmptyDiagram = ({ diagramId }: { readonly diagramId: Id | undefined }) => (
  <div className="empty-diagram">{diagramId ? <EmptyDiagramView /> : <EmptyModel />}</div>
);

const EmptyModel = () => {
  const wording = useWording();
  // Where the state doesn't allow addEntity, the first button becomes addContainer. One of the two
  // is passed on, never both.
  const canAddEntity = useWindowState((state) => isCommandEnabled(state, 'addEntity'));

  return (
    <>
      <p>{getTargetText(wording, 'MODAL_WINDOW___EMPTY_MODEL_MESSAGE')}</p>
      <div className="first-steps">
        <CommandButton command={canAddEntity ? 'addEntity' : 'addContainer'} />
        <CommandButton command="reverseEngineerFiles" />
      </div>
    </>
  );
};

const CommandButton = ({ command }: { readonly command: CommandId }) => {
  // All three hooks run before the visibility test below. React needs the same hooks in the same
  // order at each render, also when the command is hidden and nothing is drawn.
  const run = useRunCommand();
  const label = useCommandText(command);
  const isVisible = useWindowState((state) => isCommandVisible(state, command));
  return (
    isVisible && (
      <button type="button" className="button" onClick={() => run(command)}>
        {label}
      </button>
    )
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
