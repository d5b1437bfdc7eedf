/*
 * Lists the files of the request as buttons that lead to them, and scrolls the current one into
 * view whenever fileIndex changes. In a review with a merge, each row also has a checkbox. The
 * state keeps the indexes that are skipped, so a ticked box means that its index is not in the
 * set. fileIndex, skipped and goToFile all count by position in request.files and rely on that
 * order.
 */
import { useEffect, useRef } from 'react';
import { getText } from '../../config/texts/getText.ts';
import { useWindowDispatch, useWindowState } from '../frame/hooks.tsx';
import { LongName } from '../look/LongName.tsx';
import { fileSkipped } from './comparing.ts';
import { goToFile } from './runComparison.ts';

/** The files of a repository's comparison. Those of a commit can be left out. */
export const FileList = () => {
  const dispatch = useWindowDispatch();
  const { request, fileIndex, skipped } = useWindowState(({ comparing }) => comparing);
  const files = request?.files ?? [];
  // Only the row at fileIndex gets this ref. React attaches it before effects run, so the effect
  // already finds the new row.
  const current = useRef<HTMLLIElement>(null);
  // `void`, since an effect's return value would be taken for its clean-up function.
  useEffect(() => void current.current?.scrollIntoView({ block: 'center' }), [fileIndex]);

  // The heading counts from 1: fileIndex 0 among 5 files is passed as index 1 and length 5. The
  // names serve as React keys and so have to differ within a request.
  return (
    <>
      <div className="band">
        <h3>
          {request?.isReview && request.merge
            ? getText('MODAL_WINDOW___FILES_TO_COMMIT', { index: fileIndex + 1, length: files.length })
            : getText('MODAL_WINDOW___FILES')}
        </h3>
      </div>
      <ul className="scroll compared-files">
        {files.map(({ name }, index) => (
          <li key={name} ref={index === fileIndex ? current : undefined}>
            {request?.isReview && request.merge && (
              <input
                type="checkbox"
                className="check"
                aria-label={name}
                checked={!skipped.has(index)}
                onChange={({ target }) => dispatch(fileSkipped({ index, isSkipped: !target.checked }))}
              />
            )}
            <button
              type="button"
              className="list-row"
              aria-current={index === fileIndex}
              title={name}
              onClick={() => void dispatch(goToFile(index))}
            >
              <span className="name">
                <LongName name={name} />
              </span>
            </button>
          </li>
        ))}
      </ul>
    </>
  );
};
