/*
 * Draws a file's path as name and folder, and leaves it to the caller whether the name opens
 * something: with onOpen it is a button, without it plain text. In both cases LongName draws the
 * name and the tooltip holds the whole path.
 */
import { getFileName } from '../../../common/fileName.ts';
import type { RepositoryFile } from '../../../common/git/records.ts';
import { LongName } from '../../look/LongName.tsx';
import { getOpeningText } from './openFile.ts';
import './files.css';

interface FilePathProps {
  readonly file: RepositoryFile;
  /** Makes the name a button that opens the model. */
  readonly onOpen?: (() => void) | undefined;
}

/** The name of a file and, in a quieter voice, its folder. */
export const FilePath = ({ file, onOpen }: FilePathProps) => {
  const { filePath, fileStatus } = file;
  const name = getFileName(filePath);
  // For 'sales/a.json' this takes 7 characters off the end, 'a.json' and its slash; a file at the
  // root leaves an empty folder.
  const folder = filePath.slice(0, -name.length - 1);
  return (
    <>
      {onOpen ? (
        <button
          type="button"
          className="name git-model-name"
          tabIndex={-1}
          title={`${filePath}\n${getOpeningText(file)}`}
          onClick={onOpen}
        >
          <LongName name={name} />
        </button>
      ) : (
        <span className="name" title={filePath} data-is-deleted={fileStatus === 'deleted'}>
          <LongName name={name} />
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
