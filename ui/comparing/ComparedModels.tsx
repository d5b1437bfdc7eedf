import type { ReactNode } from 'react';
import { getText } from '../../config/texts/getText.ts';
import type { Comparison } from '../../compare/visual/comparison.ts';
import { useWindowDispatch, useWindowState } from '../frame/hooks.tsx';
import { ToolButton } from '../look/ToolButton.tsx';
import type { ComparedSide } from './comparedFile.ts';
import { comparedFileChanged, getCurrentRow, type ShownFile } from './comparing.ts';
import { ComparedProperties } from './ComparedProperties.tsx';
import { ComparedTrees } from './ComparedTrees.tsx';
import type { Column } from './rowMarks.ts';

interface ComparedModelsProps {
  readonly file: ShownFile & { readonly comparison: Comparison };
}

export const ComparedModels = ({ file }: ComparedModelsProps) => {
  const dispatch = useWindowDispatch();
  const canMerge = useWindowState(({ comparing }) => comparing.request?.merge !== undefined);
  const { comparison, sides } = file;
  const columns: readonly Column[] = canMerge ? ['left', 'merged', 'right'] : ['left', 'right'];
  const row = useWindowState(getCurrentRow);
  if (comparison.differences.length === 0) {
    return (
      <div className="comparison-main placeholder">
        <p>{getText(undefined, 'MODEL_COMPARISON_VIEW__METADATA_CONFLICT')}</p>
        <button type="button" className="button" onClick={() => dispatch(comparedFileChanged({ isText: true }))}>
          {getText(undefined, 'MODEL_COMPARISON_VIEW__VIEW_TEXT_DIFF')}
        </button>
      </div>
    );
  }
  return (
    <div className="comparison-main">
      <ColumnTitles columns={columns} {...sides} />
      <ComparedTrees file={file} columns={columns} />
      {row && row.category !== 'heading' && <ComparedProperties file={file} row={row} columns={columns} />}
    </div>
  );
};

interface ColumnTitlesProps {
  readonly columns: readonly Column[];
  readonly left: ComparedSide;
  readonly right: ComparedSide;
  readonly children?: ReactNode;
}

export const ColumnTitles = ({ columns, children, ...sides }: ColumnTitlesProps) => {
  const dispatch = useWindowDispatch();
  return (
    <div className="column-titles band">
      {columns.map((column) => {
        if (column === 'merged') {
          return (
            <h3 key={column} className="name">
              {getText(undefined, 'MODAL_WINDOW___MERGE_MODEL_NAME')}
            </h3>
          );
        }
        const { title, detail, note, open } = sides[column];
        return (
          <h3 key={column} title={note ?? title}>
            <span className="name">{title}</span>
            {detail && <span className="secondary name">{detail}</span>}
            {open && (
              <ToolButton
                icon="squareArrowOutUpRight"
                text={getText(undefined, 'MODAL_WINDOW___OPEN_IN_NEW_INSTANCE__TITLE')}
                onPress={() => void dispatch(open)}
              />
            )}
          </h3>
        );
      })}
      {children}
    </div>
  );
};
