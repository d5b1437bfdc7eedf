/*
 * Draws the floating bar with the zoom level and the buttons around it. The level comes in as a
 * prop and each press goes out as a command, so the bar keeps no zoom of its own.
 */
import type { CommandId } from '../../frame/commands/commandId.ts';
import { findCommand } from '../../frame/commands/commands.ts';
import { useCommandText } from '../../frame/commands/useCommandText.tsx';
import { useRunCommand } from '../../frame/commands/useRunCommand.tsx';
import { useWindowState } from '../../frame/hooks.tsx';
import type { IconName } from '../../look/Icon.tsx';
import { ToolButton } from '../../look/ToolButton.tsx';

/**
 * Zoom is a factor, with 1 for full size. It is rounded for the label only: 0.666 reads as 67%.
 */
export const ZoomBar = ({ zoom }: { readonly zoom: number }) => {
  const run = useRunCommand();
  const resetText = useCommandText('resetZoom');
  return (
    <div className="floating">
      <ZoomButton command="toggleGrabber" icon="hand" />
      <ZoomButton command="zoomOut" icon="minus" />
      <button
        type="button"
        className="zoom-level"
        title={resetText}
        onClick={() => run('resetZoom')}
      >{`${Math.round(zoom * 100)}%`}</button>
      <ZoomButton command="zoomIn" icon="plus" />
      <ZoomButton command="fitToPane" icon="maximize" />
    </div>
  );
};

const ZoomButton = ({ command, icon }: { readonly command: CommandId; readonly icon: IconName }) => {
  const run = useRunCommand();
  const text = useCommandText(command);
  // A command without isTicked gives undefined here, not false, so a plain step such as zoomIn has
  // no pressed state to pass on.
  const isOn = useWindowState((state) => findCommand(command)?.isTicked?.(state));
  return (
    <ToolButton
      icon={icon}
      text={text}
      isPressed={isOn}
      isStep={findCommand(command)?.isStep}
      onPress={() => run(command)}
    />
  );
};
