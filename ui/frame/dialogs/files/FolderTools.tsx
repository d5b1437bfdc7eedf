/*
 * Shows the folder's path as steps that can be pressed, beside a button for adding a folder. Both
 * end in onOpen: a step with its own path, the button with the path that askForFolder returns.
 */
import { getTargetText } from '../../../../config/texts/getText.ts';
import { ToolButton } from '../../../look/ToolButton.tsx';
import { useWindowDispatch, useWording } from '../../hooks.tsx';
import { askForFolder } from './askForFolder.ts';
import { FolderTrail } from './FolderTrail.tsx';
import { getFolderTrail } from './paths.ts';

interface FolderToolsProps {
  readonly folder: string | undefined;
  readonly onOpen: (path: string) => void;
  readonly onAdded: () => void;
}

/** The way to the shown folder, and a button that adds a folder there. */
export const FolderTools = ({ folder, onOpen, onAdded }: FolderToolsProps) => {
  const dispatch = useWindowDispatch();
  const wording = useWording();
  const trail = folder ? getFolderTrail(folder) : [];
  const newFolder = getTargetText(wording, 'FILE_DIALOG___NEW_FOLDER');

  const addFolder = async () => {
    // Without a folder, nothing is asked. No path from the dialog means that nothing gets opened
    // and the focus isn't moved.
    const path = folder && (await dispatch(askForFolder(folder)));
    if (!path) return;
    // The new folder is opened first; then onAdded lets the owner take the focus back.
    onOpen(path);
    onAdded();
  };

  return (
    <div className="folder-tools">
      <FolderTrail
        title={folder}
        steps={trail.map(({ name, path }) => ({ key: path, name, onPress: () => onOpen(path) }))}
      />
      <ToolButton icon="folderPlus" className="tool push" text={newFolder} onPress={() => void addFolder()} />
    </div>
  );
};
