import type { ReactNode } from 'react';
import { getText } from '../../config/texts/getText.ts';
import { useWindowDispatch } from '../frame/hooks.tsx';
import { ToolButton } from '../look/ToolButton.tsx';
import type { ComparedSide } from './comparedFile.ts';
import type { Column } from './rowMarks.ts';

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
