/*
 * Shows a switch for the force layout of a graph and, while it is on, a slider for the usual
 * length of lines. The switch runs a command, whereas the slider edits the layout directly and
 * joins the changes of one pull into one step.
 */
import { useState } from 'react';
import { getTargetText } from '../../../config/texts/getText.ts';
import { usualLinkLength } from '../../../diagrams/graph/graphLayout.ts';
import type { Id } from '../../../model/ids.ts';
import type { GraphViewLayout } from '../../../model/layout.ts';
import { changeDefaultLinkLength } from '../../editing/graphs/editGraph.ts';
import { useRunCommand } from '../../frame/commands/useRunCommand.tsx';
import { useWindowDispatch, useWording } from '../../frame/hooks.tsx';
import { ToolButton } from '../../look/ToolButton.tsx';
import { inLastStep } from '../../store/store.ts';

/** Whether forces place the nodes, and how long they make the lines. */
export const ForceBar = ({
  layout,
  diagramId,
}: {
  readonly layout: GraphViewLayout;
  /**
   * Undefined for the model's own graph.
   */
  readonly diagramId: Id | undefined;
}) => {
  const run = useRunCommand();
  const dispatch = useWindowDispatch();
  const wording = useWording();
  /** One pull at the slider is one step to undo. */
  const [isPulled, setPulled] = useState(false);
  // Only an explicit false turns the forces off; a layout that says nothing has them on.
  const isOn = layout.forceLayout !== false;
  const change = (length: number): void => {
    const edit = changeDefaultLinkLength(length, diagramId);
    // The first change makes a step and later ones join it. A pull from 100 over 110 to 120 is
    // thus undone at once. Pressing the pointer, releasing a key or leaving the slider starts the
    // next step.
    dispatch(isPulled ? inLastStep(edit) : edit);
    setPulled(true);
  };

  return (
    <div className="floating force-bar">
      <ToolButton
        icon="atom"
        text={getTargetText(wording, 'TOOLBAR___TOGGLE_GRAPH_FORCE_LAYOUT')}
        isPressed={isOn}
        onPress={() => run('toggleForceLayout')}
      />
      {isOn && (
        <label>
          <input
            type="range"
            min={100}
            max={800}
            step={10}
            aria-label={getTargetText(wording, 'GRAPH_VIEW___LINK_LENGTH')}
            title={getTargetText(wording, 'GRAPH_VIEW___LINK_LENGTH')}
            value={layout.defaultLinkLength ?? usualLinkLength}
            onChange={({ target }) => change(Number(target.value))}
            onPointerDown={() => setPulled(false)}
            onKeyUp={() => setPulled(false)}
            onBlur={() => setPulled(false)}
          />
          <span>{getTargetText(wording, 'TOOLBAR_SUBITEM_LINK_LENGTH_HINT')}</span>
        </label>
      )}
    </div>
  );
};
