/*
 * Shows the name of the open repository as a menu and, below it, buttons for its page in the
 * browser, its folder and a terminal. All of it follows from two values in the store, the folder
 * path and the address of the page. The menu puts the recent repositories first and the commands
 * to open or close one after them, and reads the state it is given to build both.
 */
import { openPath, openTerminal } from '../frame/openPath.ts';
import squareTerminal from 'lucide-static/icons/square-terminal.svg?raw';
import type {} from '../../common/channels/links.ts';
import { getFileName } from '../../common/fileName.ts';
import { getText } from '../../config/texts/getText.ts';
import { ActionButton } from '../frame/ActionButton.tsx';
import { findCommand, getShownMenu } from '../frame/commands/commands.ts';
import { useWindowState } from '../frame/hooks.tsx';
import { MenuButton } from '../frame/menus/MenuButton.tsx';
import { openAddress } from '../frame/openAddress.ts';
import { Icon } from '../look/Icon.tsx';
import { findRepositoryPage } from './repositoryAccount.ts';

/** Which repository it is, with the way to others, and where else it can be seen. */
export const RepositoryTools = () => {
  // The heading shows only the last part of the path, so two repositories in folders of the same
  // name look alike there. The tooltip has the full path.
  const path = useWindowState(({ gitContext }) => gitContext.repositoryFolderPath);
  // Undefined when no page is found, which disables the browser button. The fallback in its run
  // prop is there because the action is built on each render, even while the button can't be
  // pressed.
  const address = useWindowState(findRepositoryPage);
  return (
    <>
      <div className="band">
        <MenuButton
          className="toolbar-item with-text repository-name"
          label={`${getText('GIT_CONTEXT_TOP_BAR___REPOSITORY')} ${getFileName(path)}`}
          title={path}
          getMenu={(state) => [
            findCommand('openRecentRepository')?.getItems?.(state) ?? [],
            ...getShownMenu(state, [['openLocalRepository', 'closeRepository']]),
          ]}
        >
          <h2 className="name">{getFileName(path)}</h2>
          <Icon name="chevronDown" />
        </MenuButton>
      </div>
      <div className="band toolbar">
        <ActionButton
          icon="squareArrowOutUpRight"
          text={getText('GIT_CONTEXT_MENU___OPEN_BROWSER')}
          isDisabled={address === undefined}
          className="toolbar-item"
          run={openAddress(address ?? '')}
        />
        <ActionButton
          icon="folderOpen"
          text={getText('GIT_CONTEXT_MENU___OPEN_FOLDER')}
          className="toolbar-item"
          run={openPath(path)}
        />
        <ActionButton
          icon={{ drawing: squareTerminal }}
          text={getText('GIT_CONTEXT_MENU___OPEN_TERMINAL')}
          className="toolbar-item"
          run={openTerminal(path)}
        />
      </div>
    </>
  );
};
