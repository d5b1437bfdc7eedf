/*
 * Draws one screen of git actions from its id. The id picks an entry of actionScreens, whose main
 * panel goes on top, with the other panels under a heading when the window state lets them be
 * offered. The panels themselves do the work, and this component only arranges them.
 */
import { useEffect } from 'react';
import { getText } from '../../../config/texts/getText.ts';
import { useWindowDispatch, useWindowState } from '../../frame/hooks.tsx';
import { askRemotes } from '../fetchRemotes.ts';
import { ScreenFrame } from '../ScreenFrame.tsx';
import { ActionPanel } from './ActionPanel.tsx';
import { actionScreens, type ActionScreenId, type ShownActionScreen } from './actionScreens.ts';

export const ActionScreen = ({ screen }: { readonly screen: ActionScreenId }) => {
  const dispatch = useWindowDispatch();
  // The type is widened on purpose: push and otherActions have no `others`, so it couldn't be read
  // from the narrow type.
  const { title, main, others }: ShownActionScreen = actionScreens[screen];
  // Without `isOffered` the other panels are shown, as on the commit screen.
  const hasOthers = useWindowState((state) => others !== undefined && (others.isOffered?.(state) ?? true));
  useEffect(() => {
    if (screen === 'pull') void dispatch(askRemotes);
  }, [dispatch, screen]);
  return (
    <ScreenFrame title={getText(title)}>
      <div className="scroll git-panels">
        <ActionPanel panel={main} isMain />
        {others && hasOthers && (
          <>
            <h2 className="git-panels-heading">{getText(others.heading)}</h2>
            {others.panels.map((panel) => (
              <ActionPanel key={panel.action} panel={panel} />
            ))}
          </>
        )}
      </div>
    </ScreenFrame>
  );
};
