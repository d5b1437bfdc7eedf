import { getText } from '../../../../config/texts/getText.ts';
import { ToolButton } from '../../../look/ToolButton.tsx';
import { useWindowDispatch, useWording } from '../../hooks.tsx';
import { askForFolder } from './askForFolder.ts';
import { getFolderTrail } from './paths.ts';

interface FolderToolsProps {
  readonly folder: string | undefined;
  readonly onOpen: (path: string) => void;
}

/** The way to the shown folder, each step of it a button, and a button that adds a folder there. */
export const FolderTools = ({ folder, onOpen }: FolderToolsProps) => {
  const dispatch = useWindowDispatch();
  const wording = useWording();
  const trail = folder ? getFolderTrail(folder) : [];
  const newFolder = getText(wording, 'FILE_DIALOG___NEW_FOLDER');

  const addFolder = async () => {
    const path = folder && (await dispatch(askForFolder(folder)));
    if (path) onOpen(path);
  };

  return (
    <div className="folder-tools">
      <div className="folder-trail" title={folder}>
        {trail.map(({ name, path }, index) => (
          <button
            key={path}
            type="button"
            className="folder-step"
            aria-current={index === trail.length - 1 ? 'location' : undefined}
            onClick={() => onOpen(path)}
          >
            {name}
          </button>
        ))}
      </div>
      <ToolButton icon="folderPlus" className="tool push" text={newFolder} onPress={() => void addFolder()} />
    </div>
  );
};
