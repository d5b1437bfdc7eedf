/*
 * Draws a file's path with the name first and the folder after it, and turns the name of a model
 * into a button. A press dispatches openProjectFromRepositoryContext, which itself chooses between
 * opening the model and showing the screen for conflicts.
 */
import type { RepositoryFile } from '../../../common/git/records.ts';
import { getFileName } from '../../../common/fileName.ts';
import { getText } from '../../../config/texts/getText.ts';
import { useWindowDispatch } from '../../frame/hooks.tsx';
import { isModelToOpen, openProjectFromRepositoryContext } from './openFile.ts';

/** The name of a file and, in a quieter voice, its folder. That of a model opens it. */
export const FileName = ({ file }: { readonly file: RepositoryFile }) => {
  const dispatch = useWindowDispatch();
  const { filePath, fileStatus } = file;
  const name = getFileName(filePath);
  // The extra 1 takes the slash along: 'sales/a.json' leaves 'sales'. For 'b.json' the cut reaches
  // past the start, so the folder is empty and isn't drawn.
  const folder = filePath.slice(0, -name.length - 1);
  return (
    <>
      {isModelToOpen(file) ? (
        <button
          type="button"
          className="name git-model-name"
          tabIndex={-1}
          title={`${filePath}\n${getText(undefined, 'GIT_CONTEXT_MODELS_SCREEN_TABLE_ITEM_FILE_TOOLTIP')}`}
          onClick={() => void dispatch(openProjectFromRepositoryContext(file))}
        >
          {name}
        </button>
      ) : (
        <span className="name" title={filePath} data-is-deleted={fileStatus === 'deleted'}>
          {name}
        </span>
      )}
      {folder && (
        <span className="name git-folder" title={folder}>
          {folder}
        </span>
      )}
    </>
  );
};
